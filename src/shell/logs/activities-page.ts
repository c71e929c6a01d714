/** Leads to the queue and to the logs of requests and failed loads. */
import { bindEvent } from '../../kit/controls/binding.ts';
import { transition } from '../../kit/pages.ts';
import markup from './activities-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageActivities: void;
  }
}

export function pageActivitiesLoaded(): void {
  bindEvent('btnQueueList2', 'click', () => transition('pageQueueList'));
  bindEvent('btnBckgActions', 'click', () => transition('pageBckgActions'));
  bindEvent('btnInitSyncFailures', 'click', () => transition('pageInitSyncFailures'));
}

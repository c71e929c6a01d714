/** The first loads that could not be finished, the newest first. */
import { html, render } from 'lit-html';
import { CONST } from '../../core/constants.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { getDOM } from '../../kit/controls/binding.ts';
import { transition } from '../../kit/pages.ts';
import { row } from '../../kit/views/rows.ts';
import { empty, loading } from '../../kit/views/states.ts';
import { ownFailures } from '../../sync/engine/failure-log.ts';
import markup from './init-sync-failures-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageInitSyncFailures: void;
  }
}

export function pageInitSyncFailuresLoaded(): void {
  render(loading(), getDOM('isfList'));
}

/** None can be added while this page is open. */
export async function pageInitSyncFailuresShown(): Promise<void> {
  const holder = getDOM('isfList');
  const newestFirst = (await ownFailures()).toReversed();
  render(
    newestFirst.length === 0
      ? empty({ title: STRINGS.NO_INIT_SYNC_FAILURES })
      : html`<ul class="rows">
          ${newestFirst.map((failure) =>
            row({
              title: failure.message,
              lines: [`User Name ${failure.userName}`],
              badges: [
                failure.reason === CONST.PARSING_ERROR
                  ? { label: 'Parsing Error', tone: 'bad' }
                  : { label: 'Server Failure' },
              ],
              open: () => transition('pageInitSyncFailuresDetails', { failure }),
            }),
          )}
        </ul>`,
    holder,
  );
}

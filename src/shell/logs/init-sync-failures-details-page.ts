/** Why one first load could not be finished. */
import { html, render } from 'lit-html';
import { CONST } from '../../core/constants.ts';
import { getDOM } from '../../kit/controls/binding.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { fact } from '../../kit/views/facts.ts';
import type { Failure } from '../../sync/engine/failure-log.ts';
import './logs.css';
import markup from './init-sync-failures-details-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageInitSyncFailuresDetails: { readonly failure: Failure };
  }
}

export function pageInitSyncFailuresDetailsLoaded({
  args,
}: OpenPage<'pageInitSyncFailuresDetails'>): void {
  const { userID, userName, reason, message, data } = args.failure;
  render(
    html`<dl class="facts">
      ${fact('userID: ', userID)} ${fact('userName: ', userName)}
      ${fact('reason: ', reason === CONST.SERVER_FAILURE ? 'Server Failure' : 'Invalid JSON')}
      ${fact('message: ', message)} ${fact('data: ', data)}
    </dl>`,
    getDOM('initSyncFailuresDetailsBody'),
  );
}

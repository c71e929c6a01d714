/** Why one first load could not be finished. */
import { render } from 'lit-html';
import { CONST } from '../../core/constants.ts';
import { getDOM } from '../../kit/controls/binding.ts';
import { transition } from '../../kit/pages.ts';
import type { Failure } from '../../sync/login/failures.ts';
import { facts } from './facts.ts';
import markup from './init-sync-failures-details-page.html?raw';

export { markup };

let viewed: Failure;

export async function viewFailure(failure: Failure): Promise<void> {
  viewed = failure;
  await transition('pageInitSyncFailuresDetails');
}

export function pageInitSyncFailuresDetailsShown(): void {
  const { userID, userName, reason, message, data } = viewed;
  render(
    facts([
      ['userID: ', userID],
      ['userName: ', userName],
      ['reason: ', reason === CONST.SERVER_FAILURE ? 'Server Failure' : 'Invalid JSON'],
      ['message: ', message],
      ['data: ', data || undefined],
    ]),
    getDOM('initSyncFailuresDetailsBody'),
  );
}

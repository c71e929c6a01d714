/** One logged request and what the server said to it. */
import { render } from 'lit-html';
import type { LoggedRequest } from '../../core/requests/request-log.ts';
import { getDOM } from '../../kit/controls/binding.ts';
import { transition } from '../../kit/pages.ts';
import markup from './bckg-actions-details-page.html?raw';
import { facts } from './facts.ts';

export { markup };

let viewed: LoggedRequest;

export async function viewAction(request: LoggedRequest): Promise<void> {
  viewed = request;
  await transition('pageBckgActionsDetails');
}

export function pageBckgActionsDetailsShown(): void {
  render(
    facts([
      ['Request: ', viewed.url],
      ['Server response: ', viewed.response],
    ]),
    getDOM('activityDetailsBody'),
  );
}

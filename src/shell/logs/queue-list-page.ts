/** What still waits to be sent, in its order; a call that the server keeps refusing can be deleted. */
import { html, render, type TemplateResult } from 'lit-html';
import { confirm } from '../../core/strings/alerts.ts';
import { CONST } from '../../core/constants.ts';
import { delTransact, getCalls, type QueueCallInfo } from '../../core/queue/queue.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { getDOM, tap } from '../../kit/controls/binding.ts';
import { transition, type Visit } from '../../kit/pages.ts';
import { icon } from '../../kit/views/icons.ts';
import { empty, loading } from '../../kit/views/states.ts';
import { sayUnsent } from '../unsent.ts';
import { keepDrawing } from './keep-drawing.ts';
import markup from './queue-list-page.html?raw';
import { nameOf } from './transaction-details-page.ts';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageQueueList: void;
  }
}

const DELETE = 2;

export function pageQueueListLoaded(): void {
  render(loading(), getDOM('qList'));
}

export async function pageQueueListShown({ signal }: Visit<'pageQueueList'>): Promise<void> {
  await keepDrawing(draw, CONST.THREE_SECONDS, signal);
}

async function draw(): Promise<void> {
  const calls = await getCalls();
  render(
    calls.length === 0
      ? empty({ title: 'Queue is empty' })
      : html`<p>${sayUnsent(calls.length)}</p>
          <ul class="rows">
            ${calls.map(row)}
          </ul>`,
    getDOM('qList'),
  );
}

function row(call: QueueCallInfo): TemplateResult {
  const { reqId, reqStatus, fTime } = call;
  return html`<li class="row">
    <span class="row-what">
      <span class="row-title">${nameOf(call)}</span>
      <span>ID ${reqId}</span>
      <span>${reqStatus}${fTime === 0 ? '' : `, ${fTime} sec`}</span>
    </span>
    <button
      class="plain"
      aria-label="View"
      @click=${tap(() => transition('pageTransactionDetails', { call }))}
    >
      ${icon('eye')}
    </button>
    <button class="plain" aria-label="Delete" @click=${tap(() => askToDelete(reqId))}>
      ${icon('trash')}
    </button>
  </li>`;
}

async function askToDelete(reqId: string): Promise<void> {
  const question = `${STRINGS.WANT_TO_DELETE}${reqId}?`;
  if ((await confirm(question, STRINGS.CANCEL_DELETE_BUTTONS)) === DELETE) await delTransact(reqId);
  await draw();
}

/** What still waits to be sent, in its order, and above it what the server has refused. */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { agrees, agreesToLose } from '../../core/strings/alerts.ts';
import { CONST } from '../../core/constants.ts';
import {
  delTransact,
  getCalls,
  getRefusedCalls,
  sendAgain,
  type QueueCallInfo,
  type RefusedCallInfo,
} from '../../core/queue/queue.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { getDOM, tap } from '../../kit/controls/binding.ts';
import { transition, type Visit } from '../../kit/pages.ts';
import { sayChange, sayReason, sayWhat } from '../../kit/say-change.ts';
import { icon } from '../../kit/views/icons.ts';
import { empty, loading } from '../../kit/views/states.ts';
import { sayOthers } from '../refusals.ts';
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

export function pageQueueListLoaded(): void {
  render(loading(), getDOM('qList'));
}

export async function pageQueueListShown({ signal }: Visit<'pageQueueList'>): Promise<void> {
  const holder = getDOM('qList');
  const draw = async () => {
    const [refused, waiting] = await Promise.all([getRefusedCalls(), getCalls()]);
    render(
      [
        refused.length > 0 ? refusedList(refused, draw) : nothing,
        waiting.length > 0 ? waitingList(waiting, draw) : nothing,
        refused.length + waiting.length === 0 ? empty({ title: 'Queue is empty' }) : nothing,
      ],
      holder,
    );
  };
  await keepDrawing(draw, CONST.THREE_SECONDS, signal);
}

type Draw = () => Promise<void>;

function refusedList(calls: readonly RefusedCallInfo[], draw: Draw): TemplateResult {
  return html`<p>Not taken by the server</p>
    <ul class="rows" id="refusedList">
      ${calls
        .filter(({ follows }) => !follows)
        .map(
          (call) =>
            html`<li class="row">
              <span class="row-what">
                <span class="row-title">${sayChange(call)}</span>
                <span>${call.isLost ? STRINGS.LOST_ENTER_AGAIN : sayReason(call)}</span>
                ${sayFollowers(followersOf(calls, call))}
              </span>
              ${view(call)}
              <span class="choices">
                ${
                  call.isLost
                    ? nothing
                    : html`<button @click=${tap(() => askToSend(call, draw))}>
                        Send once more
                      </button>`
                }
                <button class="danger" @click=${tap(() => askToDelete(call, calls, draw))}>
                  Delete
                </button>
              </span>
            </li>`,
        )}
    </ul>`;
}

const sayFollowers = (calls: readonly QueueCallInfo[]) =>
  calls.length > 0 ? html`<span>With it: ${calls.map(sayWhat).join(', ')}</span>` : nothing;

const followersOf = (calls: readonly QueueCallInfo[], { reqId }: QueueCallInfo) =>
  calls.filter(({ follows }) => follows === reqId);

function waitingList(calls: readonly QueueCallInfo[], draw: Draw): TemplateResult {
  return html`<p>${sayUnsent(calls.length)}</p>
    <ul class="rows">
      ${calls.map(
        (call) =>
          html`<li class="row">
            <span class="row-what">
              <span class="row-title">${nameOf(call)}</span>
              <span>${sayChange(call)}</span>
              <span>ID ${call.reqId}</span>
              <span>${call.reqStatus}${call.fTime === 0 ? '' : `, ${call.fTime} sec`}</span>
            </span>
            ${view(call)}
            <button
              class="plain"
              aria-label="Delete"
              @click=${tap(() => askToDelete(call, calls, draw))}
            >
              ${icon('trash')}
            </button>
          </li>`,
      )}
    </ul>`;
}

function view(call: QueueCallInfo): TemplateResult {
  return html`<button
    class="plain"
    aria-label="View"
    @click=${tap(() => transition('pageTransactionDetails', { call }))}
  >
    ${icon('eye')}
  </button>`;
}

async function askToSend({ reqId, isOutdated }: RefusedCallInfo, draw: Draw): Promise<void> {
  const maySend = !isOutdated || (await agrees(STRINGS.NEWER_TAKEN, STRINGS.CANCEL_SEND_BUTTONS));
  if (maySend) await sendAgain(reqId);
  await draw();
}

async function askToDelete(
  call: QueueCallInfo,
  among: readonly QueueCallInfo[],
  draw: Draw,
): Promise<void> {
  const others = followersOf(among, call).length;
  const question = `${STRINGS.WANT_TO_DELETE}${call.reqId}?`;
  const words = others > 0 ? `${question}\n${sayOthers(others)}` : question;
  if (await agreesToLose(words, STRINGS.CANCEL_DELETE_BUTTONS)) await delTransact(call.reqId);
  await draw();
}

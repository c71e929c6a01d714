/** The calls that wait to be sent, in their order, and above them those that the server has refused. */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { CONST } from '../../core/constants.ts';
import {
  getCalls,
  getRefusedCalls,
  sendAgain,
  type QueueCallInfo,
  type RefusedCallInfo,
} from '../../core/queue/queue.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { getDOM, tap } from '../../kit/controls/binding.ts';
import type { Visit } from '../../kit/pages.ts';
import { sayChange, sayReason } from '../../kit/say-change.ts';
import { icon } from '../../kit/views/icons.ts';
import { empty, loading } from '../../kit/views/states.ts';
import { showChange } from '../../records/refused-rows.ts';
import { sayUnsent } from '../unsent.ts';
import { keepDrawing } from './keep-drawing.ts';
import markup from './queue-list-page.html?raw';
import {
  askToDelete,
  dependentsOf,
  remedies,
  sayDependents,
  warningFor,
  withDependents,
} from './remedies.ts';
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
  const leaders = calls.filter(({ dependsOnReqId }) => !dependsOnReqId);
  // The others are lost, or need an answer to a warning first.
  const ready = leaders.filter(({ reqId }) => {
    const group = withDependents(calls, reqId);
    return !group.some(({ isLost }) => isLost) && !warningFor(group);
  });
  const all = ready.length === leaders.length ? 'all' : ready.length;
  async function sendReady(): Promise<void> {
    await sendAgain(...ready.map(({ reqId }) => reqId));
    await draw();
  }
  return html`<p>Not on the server</p>
    ${
      ready.length > 1
        ? html`<button id="btnSendAllAgain" @click=${tap(sendReady)}>Send ${all} once more</button>`
        : nothing
    }
    <ul class="rows" id="refusedList">
      ${leaders.map((call) => {
        const others = dependentsOf(calls, call);
        return html`<li class="row">
          <span class="row-what">
            <span class="row-title">${sayChange(call)}</span>
            <span>${call.isLost ? STRINGS.LOST_ENTER_AGAIN : sayReason(call)}</span>
            ${sayDependents(others)}
          </span>
          ${view(call)} ${remedies(call, draw)}
        </li>`;
      })}
    </ul>`;
}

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
              @click=${tap(async () => {
                await askToDelete(call);
                await draw();
              })}
            >
              ${icon('trash')}
            </button>
          </li>`,
      )}
    </ul>`;
}

function view(call: QueueCallInfo): TemplateResult {
  return html`<button class="plain" aria-label="View" @click=${tap(() => showChange(call))}>
    ${icon('eye')}
  </button>`;
}

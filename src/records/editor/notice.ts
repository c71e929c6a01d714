/** The warning on a record that is gone, was reassigned or has refused changes, which a button shows. */
import { html, nothing } from 'lit-html';
import type { RefusedChange } from '../../core/queue/queue.ts';
import { tap } from '../../kit/controls/binding.ts';
import { transition } from '../../kit/pages.ts';
import { icon } from '../../kit/views/icons.ts';
import { showChange } from '../refused-rows.ts';

export const gone = (noun: string) => `This ${noun} is no longer there, or no longer yours.`;

const handedOver = (noun: string, name: string) =>
  name.trim() ? `${name} has this ${noun} now.` : `This ${noun} is no longer assigned to you.`;

interface State {
  /** The server has no such record for this user. */
  readonly isGone: boolean;
  readonly refused: readonly RefusedChange[];
  /** The new assignee, '' for nobody; undefined unless the user lost the record while it was open. */
  readonly handedTo: string | undefined;
}

function sayRefused(changes: readonly RefusedChange[]): string {
  const isOne = changes.length === 1;
  const what = isOne ? 'a change' : `${changes.length} changes`;
  return changes.every(({ isConflict }) => isConflict)
    ? `Vantro has not sent ${what}.`
    : `The server has refused ${what}.`;
}

export function notice(noun: string, { isGone, refused, handedTo }: State) {
  // A change that depends on another refused one is shown together with that.
  const [first, ...others] = refused.filter(
    ({ dependsOnReqId, isWaiting }) =>
      !isWaiting && !refused.some(({ reqId }) => reqId === dependsOnReqId),
  );
  const show = () => (others.length > 0 ? transition('pageQueueList') : showChange(first!));
  const words = [
    isGone ? gone(noun) : handedTo !== undefined && handedOver(noun, handedTo),
    first && sayRefused([first, ...others]),
  ].filter(Boolean);
  if (words.length === 0) return nothing;
  return html`<div class="fault" role="alert" tabindex="-1">
    ${icon('warning')}
    <span>${words.join(' ')}</span>
    ${first ? html`<button @click=${tap(show)}>Show</button>` : nothing}
  </div>`;
}

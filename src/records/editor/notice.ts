/** Why nothing more can be done with a record, and the way to what came to nothing. */
import { html, nothing } from 'lit-html';
import { tap } from '../../kit/controls/binding.ts';
import { transition } from '../../kit/pages.ts';
import { icon } from '../../kit/views/icons.ts';

export const gone = (noun: string) => `This ${noun} is no longer there, or no longer yours.`;

export function notice(noun: string, isGone: boolean, isRefused: boolean) {
  if (!isGone && !isRefused) return nothing;
  return html`<div class="fault" role="alert" tabindex="-1">
    ${icon('warning')}
    <span>
      ${isGone ? gone(noun) : nothing} ${isRefused ? 'The server has refused a change.' : nothing}
    </span>
    ${
      isRefused
        ? html`<button @click=${tap(() => transition('pageQueueList'))}>Show</button>`
        : nothing
    }
  </div>`;
}

/** What a page shows while its content isn't there. Each state looks different, and says what comes next. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { tap } from '../controls/binding.ts';
import { icon, type IconName } from './icons.ts';

export interface Action {
  readonly label: string;
  readonly run: () => unknown;
}

export interface Message {
  readonly title: string;
  /** What the user can do, or that their work is safe. */
  readonly text?: string;
  readonly action?: Action;
}

export function loading(title = 'Loading'): TemplateResult {
  return html`<div class="message" role="status">
    <span class="spinner"></span>
    <span>${title}</span>
  </div>`;
}

/** There is nothing, and that is fine. */
export const empty = (message: Message) => show('task', message);

/** There may be something, but this device has none of it and no network to fetch it. */
export const unavailable = (message: Message) => show('offline', message);

export const failed = (message: Message) => show('warning', message, 'failed');

function show(sign: IconName, { title, text, action }: Message, kind = ''): TemplateResult {
  return html`<div class="message ${kind}" role=${kind ? 'alert' : 'status'}>
    ${icon(sign)}<strong>${title}</strong>${text ? html`<p>${text}</p>` : nothing}${
      action ? html`<button @click=${tap(action.run)}>${action.label}</button>` : nothing
    }
  </div>`;
}

/** The progress of long work that the user may leave. */
export function progress(label: string, done: number, total: number): TemplateResult {
  return html`<label class="progress">
    <span><span>${label}</span><span>${done} of ${total}</span></span>
    <progress max=${total} .value=${done}></progress>
  </label>`;
}

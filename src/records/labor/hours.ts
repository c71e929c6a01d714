/** Hours typed beside the way to a record's end: they can be saved by themselves, or go along with it. */
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { nalert } from '../../core/strings/alerts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { validateHours } from '../../core/text/validators.ts';
import { tap } from '../../kit/controls/binding.ts';
import { draft } from '../../kit/drafts.ts';
import { say } from '../../kit/news.ts';
import type { Editor } from '../editor/section.ts';
import type { Editable, Write } from '../save.ts';
import './hours.css';

interface Ids {
  readonly section: string;
  readonly hours: string;
  readonly save: string;
}

export function addHours(hours: string, status: string) {
  return { parameters: { thrs: Number(hours), fsbmt: 'submitHours', qorsrstatus: status } };
}

/** `draftKey` is where they stay until they are saved. */
export async function hoursField<T extends Editable & { readonly status: string }>(
  ids: Ids,
  draftKey: string,
  { signal, save, redraw }: Editor<T>,
  pending: (hours: string) => string,
) {
  const typed = await draft(draftKey, { hours: '' }, signal);

  /** What is typed; undefined when it is no amount of hours, which the user is told and shown. */
  async function take(): Promise<string | undefined> {
    const { hours } = typed.value;
    if (validateHours(hours)) return hours;
    await nalert(STRINGS.ENTER_VALID_HOURS);
    document.getElementById(ids.hours)?.focus();
    return undefined;
  }

  async function saveHours({ status }: T): Promise<void> {
    const taken = typed.value;
    const hours = await take();
    if (hours === undefined) return;
    const write: Write<T> = { ...addHours(hours, status), pending: pending(hours) };
    await save(write, [typed.removal]);
    await typed.discard(taken);
    redraw();
    say('Hours saved');
  }

  const field = (record: T) =>
    html`<div id=${ids.section} class="hours">
      <label class="field">
        ${STRINGS.HOURS}
        <input
          id=${ids.hours}
          inputmode="decimal"
          autocomplete="off"
          .value=${live(typed.value.hours)}
          @input=${({ target }: Event) => typed.change({ hours: (target as HTMLInputElement).value })}
        />
      </label>
      <button id=${ids.save} @click=${tap(() => saveHours(record))}>Save</button>
    </div>`;

  return { field, take };
}

/** Hours typed beside the way to a record's end: they can be saved by themselves, or go along with it. */
import { html } from 'lit-html';
import { addition } from '../../core/queue/touched-parts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { validateHours } from '../../core/text/validators.ts';
import { tap } from '../../kit/controls/binding.ts';
import { showFault } from '../../kit/controls/fault.ts';
import { textField } from '../../kit/controls/fields.ts';
import { draft } from '../../kit/drafts.ts';
import type { Editor } from '../editor/section.ts';
import type { Editable, Write } from '../save.ts';
import './hours.css';

interface Ids {
  readonly section: string;
  readonly hours: string;
  readonly save: string;
}

export function addHours(hours: string, status: string) {
  return {
    parameters: { thrs: Number(hours), fsbmt: 'submitHours' as const, qorsrstatus: status },
    touches: addition('labor'),
    formValues: [[STRINGS.HOURS, hours]] as const,
  };
}

/** `draftKey` is where they stay until they are saved. */
export async function hoursField<T extends Editable & { readonly status: string }>(
  ids: Ids,
  draftKey: string,
  { signal, saveTyped }: Editor<T>,
  pending: (hours: string) => string,
) {
  const typed = await draft(draftKey, { hours: '' }, signal);

  /** What is typed; undefined when it is no amount of hours, which the user is told and shown. */
  async function take(): Promise<string | undefined> {
    const { hours } = typed.value;
    if (validateHours(hours)) return hours;
    await showFault({ text: STRINGS.ENTER_VALID_HOURS, field: ids.hours });
    return undefined;
  }

  async function toWrite({ status }: T): Promise<Write<T> | undefined> {
    const hours = await take();
    return hours === undefined
      ? undefined
      : { ...addHours(hours, status), pending: pending(hours) };
  }

  const field = (record: T) =>
    html`<div id=${ids.section} class="hours">
      ${textField({
        id: ids.hours,
        label: STRINGS.HOURS,
        value: typed.value.hours,
        change: (hours) => typed.change({ hours }),
        keyboard: 'decimal',
      })}
      <button
        id=${ids.save}
        @click=${tap(() => saveTyped(ids.section, typed, () => toWrite(record), 'Hours saved'))}
      >
        Save
      </button>
    </div>`;

  return { field, take };
}

/** The field for hours beside the button that closes a record. They are saved alone, or with the closing. */
import { html, nothing } from 'lit-html';
import type { Building } from '../../buildings/building.ts';
import { addition } from '../../core/queue/touched-parts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { validateHours } from '../../core/text/validators.ts';
import { tap } from '../../kit/controls/binding.ts';
import { showFault } from '../../kit/controls/fault.ts';
import { textField } from '../../kit/controls/fields.ts';
import { draft, removalOf } from '../../kit/drafts.ts';
import type { Billed } from '../charges/billing-fields.ts';
import type { Editor, SectionProps } from '../editor/section.ts';
import type { Editable, Write } from '../save.ts';
import { hoursLabel, isWorkTime, type PlainLabor } from './labor.ts';
import './hours.css';

interface Ids {
  readonly section: string;
  readonly hours: string;
  readonly save: string;
}

/**
 * Their call also carries the record's status, which others may change meanwhile. It is sent with each closing, even if
 * no hours were entered: then it touches nothing, and nobody misses it.
 */
export function addHours(hours: string, qorsrstatus: string) {
  return {
    parameters: { thrs: Number(hours), fsbmt: 'submitHours' as const, qorsrstatus },
    serverWins: { qorsrstatus },
    touches: isWorkTime(hours) ? addition('labor') : [],
    formValues: [[STRINGS.HOURS, hours]] as const,
  };
}

interface Booking<T extends Editable, K extends Billed> {
  /** The history entry for hours that are not booked as labor. */
  readonly pending: (hours: string) => string;
  /** Whether the record can't be closed without labor, and has none yet. */
  readonly needsLabor: (props: SectionProps<T, K>) => boolean;
  readonly addLabor: (labor: PlainLabor, building: Building | undefined) => Write<T>;
}

/**
 * `draftKey` is the key of their draft. If closing requires labor, the hours are saved as labor, so that
 * nobody enters them twice. If a payer has to be chosen, too, they can only be saved with the closing.
 */
export async function hoursField<
  T extends Editable & { readonly status: string },
  K extends Billed,
>(
  ids: Ids,
  draftKey: string,
  { signal, saveTyped }: Editor<T>,
  { pending, needsLabor, addLabor }: Booking<T, K>,
) {
  const typed = await draft(draftKey, { hours: '' }, signal);

  let saving: Promise<unknown> | undefined;

  /** What is typed; undefined if it isn't a number of hours, which the user is shown. */
  async function read(): Promise<string | undefined> {
    const { hours } = typed.value;
    if (validateHours(hours)) return hours;
    await showFault({ text: STRINGS.ENTER_VALID_HOURS, field: ids.hours });
    return undefined;
  }

  /** Whether the record may be closed with them. Waits until hours that are just being saved have left the field. */
  async function areReady(): Promise<boolean> {
    await Promise.allSettled([saving]);
    return (await read()) !== undefined;
  }

  async function toWrite(props: SectionProps<T, K>): Promise<Write<T> | undefined> {
    const hours = await read();
    if (hours === undefined) return undefined;
    return needsLabor(props) && isWorkTime(hours)
      ? addLabor({ hours }, props.building)
      : { ...addHours(hours, props.record.status), pending: pending(hours) };
  }

  function save(props: SectionProps<T, K>): Promise<unknown> {
    const toWrites = async () => {
      const writes = await toWrite(props);
      // Another window may have corrected them meanwhile: then it asks before it books them, too.
      return writes && { writes, alongside: removalOf([draftKey]) };
    };
    saving = saveTyped(ids.section, typed, toWrites, 'Hours saved');
    return saving;
  }

  const field = (props: SectionProps<T, K>) =>
    html`<div id=${ids.section} class="hours">
      ${textField({
        id: ids.hours,
        label: hoursLabel(props.record.history ?? []),
        value: typed.value.hours,
        change: (hours) => typed.change({ hours }),
        keyboard: 'decimal',
      })}
      ${
        needsLabor(props) && props.payers.length > 0
          ? nothing
          : html`<button id=${ids.save} @click=${tap(() => save(props))}>Save</button>`
      }
    </div>`;

  return { field, areReady };
}

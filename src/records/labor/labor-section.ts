/** Hours of work that the user books by hand. */
import { html, nothing } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import type { Building } from '../../buildings/building.ts';
import { nalert } from '../../core/strings/alerts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import type { Named } from '../../core/text/decode.ts';
import { validateHours } from '../../core/text/validators.ts';
import { tap } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { draft } from '../../kit/drafts.ts';
import { say } from '../../kit/news.ts';
import type { Editor, Scene } from '../editor/section.ts';
import type { Editable } from '../save.ts';
import { billableTick, chargeFields } from './charge-fields.ts';
import { AS_PROPOSED, chargeOf } from './charge.ts';
import { addLabor } from './labor.ts';

interface Ids {
  readonly section: string;
  readonly hours: string;
  readonly rate: string;
  readonly markup: string;
  readonly note: string;
  readonly isBillable: string;
  readonly billTo: string;
  readonly add: string;
}

interface Known {
  /** Undefined while the device doesn't have it. */
  readonly building: Building | undefined;
  /** Who can be billed; none where nobody has to be named. */
  readonly payers: readonly Named[];
}

const LONGEST_NOTE = 140;
/** Without hours while they are as proposed. */
const NO_LABOR = { ...AS_PROPOSED, hours: undefined as string | undefined, note: '', billTo: '0' };

export function laborSection<T extends Editable, K extends Known>(
  ids: Ids,
  isOffered: (scene: Scene<T, K>) => boolean,
) {
  return async ({ draftKey, signal, save, redraw }: Editor<T>) => {
    const typed = await draft(`${draftKey}_labor`, NO_LABOR, signal);
    const startsOpen = typed.isUnsaved;
    let known: string | undefined;

    /** What the work clock has committed since the record was opened is proposed once. */
    function propose({ timeTrackingRecordedHours: committed = '' }: Editable): string {
      known ??= committed;
      return committed === known ? '1' : committed;
    }

    async function add({ record, building, payers }: Scene<T, K>): Promise<void> {
      const taken = typed.value;
      const { hours = propose(record), note } = taken;
      // One that can't be billed any more isn't shown either.
      const payer = payers.find(({ id }) => id === taken.billTo) ?? payers[0];
      if (!validateHours(hours) || !(Number(hours) > 0)) {
        return nalert(STRINGS.ENTER_VALID_HOURS);
      }
      if (payer?.id === '0') return nalert(STRINGS.SELECT_BILL_TO);
      const chosen = hidesBillable(building) ? { ...taken, isBillable: null } : taken;
      const charge = chargeOf(chosen, building);
      await save(addLabor({ hours, note, charge, billTo: payer?.id }), [typed.removal]);
      await typed.discard(taken);
      known = undefined;
      redraw();
      say('Labor saved');
    }

    return (scene: Scene<T, K>) => {
      const proposed = propose(scene.record);
      if (!isOffered(scene)) return nothing;
      const { building, payers } = scene;
      const { hours = proposed, note, billTo } = typed.value;
      return html`<details id=${ids.section} ?open=${startsOpen}>
        <summary><h3>Add Labor</h3></summary>
        <div class="fields">
          <label class="field">
            HOURS
            <input
              id=${ids.hours}
              inputmode="decimal"
              autocomplete="off"
              .value=${live(hours)}
              @input=${({ target }: Event) =>
                typed.change({ hours: (target as HTMLInputElement).value })}
            />
          </label>
          ${chargeFields(ids, typed, building, redraw)}
          <label class="field">
            NOTE
            <textarea
              id=${ids.note}
              rows="3"
              maxlength=${LONGEST_NOTE}
              .value=${live(note)}
              @input=${({ target }: Event) =>
                typed.change({ note: (target as HTMLTextAreaElement).value })}
            ></textarea>
          </label>
          ${hidesBillable(building) ? nothing : billableTick(ids.isBillable, typed, building, redraw)}
          ${
            payers.length > 0
              ? choice({
                  id: ids.billTo,
                  label: 'BILL TO',
                  rows: payers,
                  chosen: payers.find(({ id }) => id === billTo),
                  choose: ({ id }) => typed.change({ billTo: id }),
                  isRequired: true,
                })
              : nothing
          }
          <button id=${ids.add} @click=${tap(() => add(scene))}>Add Labor</button>
        </div>
      </details>`;
    };
  };
}

/** There the building alone decides what is billed. */
const hidesBillable = (building: Building | undefined) => building?.showBillableFlag === false;

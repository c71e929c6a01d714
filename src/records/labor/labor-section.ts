/** Hours of work that the user books by hand. */
import { html, nothing } from 'lit-html';
import { STRINGS } from '../../core/strings/strings.ts';
import { tap } from '../../kit/controls/binding.ts';
import { textField } from '../../kit/controls/fields.ts';
import { draft } from '../../kit/drafts.ts';
import type { Editor, SectionProps } from '../editor/section.ts';
import type { Editable } from '../save.ts';
import {
  asBuildingBills,
  billingFields,
  NO_BILLING,
  takeBilling,
  type Billed,
  type BillingIds,
} from '../charges/billing-fields.ts';
import { chargeFields } from '../charges/charge-fields.ts';
import { AS_PROPOSED, chargeOf } from '../charges/charge.ts';
import { addLabor, isWorkTime } from './labor.ts';

interface Ids extends BillingIds {
  readonly section: string;
  readonly hours: string;
  readonly rate: string;
  readonly markup: string;
  readonly add: string;
}

const NO_LABOR = { ...AS_PROPOSED, ...NO_BILLING, hours: '1' };

export function laborSection<T extends Editable, K extends Billed>(
  ids: Ids,
  isOffered: (props: SectionProps<T, K>) => boolean,
) {
  return async ({ draftKey, signal, saveTyped, redraw }: Editor<T>) => {
    const typed = await draft(`${draftKey}_labor`, NO_LABOR, signal);
    const startsOpen = typed.isUnsaved;

    const add = (props: SectionProps<T, K>) =>
      saveTyped(ids.section, typed, (entered) => toWrite(entered, props), 'Labor saved');

    async function toWrite(entered: typeof NO_LABOR, props: SectionProps<T, K>) {
      const { hours } = entered;
      if (!isWorkTime(hours)) {
        return { text: STRINGS.ENTER_VALID_HOURS, field: ids.hours };
      }
      const billing = await takeBilling(ids, entered, props);
      if (!billing) return undefined;
      const charge = chargeOf({ ...entered, ...billing }, props.building);
      const write = addLabor({ hours, charge, ...billing });
      return ids.isBillable ? write : asBuildingBills(write, props.building);
    }

    return (props: SectionProps<T, K>) => {
      if (!isOffered(props)) return nothing;
      return html`<details id=${ids.section} ?open=${startsOpen}>
        <summary><h2>Add Labor</h2></summary>
        <div class="fields">
          ${textField({
            id: ids.hours,
            label: 'HOURS',
            isRequired: true,
            value: typed.value.hours,
            change: (text) => typed.change({ hours: text }),
            keyboard: 'decimal',
          })}
          ${chargeFields(ids, typed, props.building, redraw)}
          ${billingFields(ids, typed, props, redraw)}
          <button id=${ids.add} @click=${tap(() => add(props))}>Add Labor</button>
        </div>
      </details>`;
    };
  };
}

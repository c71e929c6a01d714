/** The section for material used on a record. Material that the building doesn't list can be created. */
import { html, nothing } from 'lit-html';
import type { Material } from '../../buildings/building.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { canBeChosen } from '../../core/text/decode.ts';
import { tap } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { textField } from '../../kit/controls/fields.ts';
import { isMeant } from '../../kit/controls/meant.ts';
import { draft } from '../../kit/drafts.ts';
import { ask } from '../../kit/pages.ts';
import {
  asBuildingBills,
  billingFields,
  NO_BILLING,
  takeBilling,
  type Billed,
  type BillingIds,
} from '../charges/billing-fields.ts';
import { findCharge, isBilled, markupWith } from '../charges/charge.ts';
import type { Editor, SectionProps } from '../editor/section.ts';
import type { Editable } from '../save.ts';
import type { CreatesMaterial } from './create-material.ts';
import { addMaterial, categoriesOf, CREATE_NEW, isQuantity, materialsOf } from './material.ts';

interface Ids extends BillingIds {
  readonly section: string;
  readonly category: string;
  readonly material: string;
  readonly quantity: string;
  readonly markup: string;
  readonly add: string;
}

const NOTHING_CHOSEN = { material: '0', markup: null as string | null };
const NO_MATERIAL = { ...NOTHING_CHOSEN, ...NO_BILLING, quantity: '1' };

export function materialSection<T extends Editable, K extends Billed>(
  ids: Ids,
  isOffered: (props: SectionProps<T, K>) => boolean,
  createdBy: CreatesMaterial,
) {
  return async ({ draftKey, signal, saveTyped, redraw }: Editor<T>) => {
    const typed = await draft(`${draftKey}_material`, NO_MATERIAL, signal);
    const startsOpen = typed.isUnsaved;
    /** Only narrows the materials, so it is no input that a closing would ask about. */
    let category = '0';

    function shown({ building }: SectionProps<T, K>) {
      const { material, markup } = typed.value;
      const categories = categoriesOf(building);
      // If the chosen category is gone, the materials of all categories are shown.
      const chosen = categories.find(({ id }) => id === category) ?? categories[0]!;
      const materials = materialsOf(building, chosen.id);
      const markups = building?.materialsMarkup ?? [];
      return {
        categories,
        category: chosen,
        materials,
        material: materials.find(({ id }) => id === material) ?? materials[0]!,
        markups,
        markup: findCharge(markups, markup ?? undefined),
      };
    }

    function use(material: Material): void {
      const markup = markupWith(material, typed.value.markup);
      typed.change({ material: material.id, markup });
      redraw();
    }

    async function choose(chosen: Material, { building }: SectionProps<T, K>): Promise<void> {
      if (chosen !== CREATE_NEW) return use(chosen);
      typed.change({ material: '0' });
      if (!(await isMeant())) return;
      category = '0';
      typed.change(NOTHING_CHOSEN);
      redraw();
      const { buildingId, materialsMarkup: markups } = building!;
      const created = await ask('pageAddMaterial', { buildingId, markups, createdBy });
      if (created) use(created);
    }

    const add = (props: SectionProps<T, K>) =>
      saveTyped(ids.section, typed, (entered) => toWrite(entered, props), 'Material saved');

    async function toWrite(entered: typeof NO_MATERIAL, props: SectionProps<T, K>) {
      const { quantity } = entered;
      const { material, markup } = shown(props);
      if (!isQuantity(quantity)) {
        return { text: STRINGS.ENTER_QANTITY, field: ids.quantity };
      }
      if (material.id === '0') {
        return { text: STRINGS.SELECT_MATERIAL, field: ids.material };
      }
      const billing = await takeBilling(ids, entered, props);
      if (!billing) return undefined;
      const isBillable = isBilled(billing, props.building);
      const write = addMaterial({ ...billing, material, quantity, markup, isBillable });
      return ids.isBillable ? write : asBuildingBills(write, props.building);
    }

    return (props: SectionProps<T, K>) => {
      const known = shown(props);
      const { categories, materials, material, markups, markup } = known;
      if (!isOffered(props) || !materials.some(canBeChosen)) return nothing;
      return html`<details id=${ids.section} ?open=${startsOpen}>
        <summary><h2>Add Material</h2></summary>
        <div class="fields">
          ${
            categories.length > 2
              ? choice({
                  id: ids.category,
                  label: 'CATEGORY',
                  rows: categories,
                  chosen: known.category,
                  choose({ id }) {
                    category = id;
                    typed.change({ material: '0' });
                    redraw();
                  },
                })
              : nothing
          }
          ${choice({
            id: ids.material,
            label: 'MATERIAL',
            isRequired: true,
            rows: materials,
            chosen: material,
            choose: (one) => choose(one, props),
          })}
          ${textField({
            id: ids.quantity,
            label: 'QUANTITY',
            isRequired: true,
            value: typed.value.quantity,
            change: (quantity) => typed.change({ quantity }),
            keyboard: 'decimal',
          })}
          ${
            markups.length > 1
              ? choice({
                  id: ids.markup,
                  label: 'MARKUP',
                  rows: markups,
                  chosen: markup,
                  choose({ id }) {
                    typed.change({ markup: id }, { markup: markups[0]!.id });
                    redraw();
                  },
                })
              : nothing
          }
          ${billingFields(ids, typed, props, redraw)}
          <button id=${ids.add} @click=${tap(() => add(props))}>Add Material</button>
        </div>
      </details>`;
    };
  };
}

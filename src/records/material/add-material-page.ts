/** Where a material is created that the building doesn't know yet, for whoever has just used it. */
import { html, render } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import type { Markup, Material } from '../../buildings/building.ts';
import { getPMO } from '../../core/session/session.ts';
import { nalert } from '../../core/strings/alerts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { byName } from '../../core/text/by-name.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { draft } from '../../kit/drafts.ts';
import { say } from '../../kit/news.ts';
import { holdBack } from '../../kit/leaving.ts';
import { goBackOne, type Visit } from '../../kit/pages.ts';
import markup from './add-material-page.html?raw';
import {
  createMaterial,
  faultIn,
  type CreatesMaterial,
  type NewMaterial,
} from './create-material.ts';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageAddMaterial: {
      readonly buildingId: string;
      readonly markups: readonly Markup[];
      readonly createdBy: CreatesMaterial;
    };
  }
  interface Answers {
    pageAddMaterial: Material;
  }
}

/** In characters. */
const LONGEST_NAME = 100;
const NONE = { id: '0', name: '-- Select --' };
const NOTHING: NewMaterial = { category: '0', name: '', cost: '0', markup: '0', isTaxable: false };

export async function pageAddMaterialShown({
  args,
  answer,
  signal,
}: Visit<'pageAddMaterial'>): Promise<void> {
  bindEvent('btnCancelAddMaterial', 'click', goBackOne);
  const [fields, save] = [getDOM('addMaterialFields'), getDOM('btnSaveAddMaterial')];
  const typed = await draft(`newMaterial_${args.buildingId}`, NOTHING, signal);
  const categories = [NONE, ...getPMO().materialCategories.toSorted(byName)];

  function draw(): void {
    const { category, name, cost, markup: chosen, isTaxable } = typed.value;
    const take = (field: keyof NewMaterial) => (event: Event) =>
      typed.change({ [field]: (event.target as HTMLInputElement).value });
    render(
      html`${choice({
          id: 'ddCategoryAddMaterial',
          label: 'CATEGORY',
          rows: categories,
          chosen: categories.find(({ id }) => id === category),
          choose({ id }) {
            typed.change({ category: id });
            draw();
          },
          isRequired: true,
        })}
        <label class="field">
          <span>NAME <span class="required" aria-hidden="true">*</span></span>
          <input
            id="txtNameAddMaterial"
            autocomplete="off"
            maxlength=${LONGEST_NAME}
            aria-required="true"
            .value=${live(name)}
            @input=${take('name')}
          />
        </label>
        <label class="field">
          <span>COST <span class="required" aria-hidden="true">*</span></span>
          <input
            id="txtCostAddMaterial"
            inputmode="decimal"
            autocomplete="off"
            aria-required="true"
            .value=${live(cost)}
            @input=${take('cost')}
          />
        </label>
        ${choice({
          id: 'ddMarkupAddMaterial',
          label: 'MARKUP',
          rows: args.markups,
          chosen: args.markups.find(({ id }) => id === chosen),
          choose({ id }) {
            typed.change({ markup: id });
            draw();
          },
        })}
        <label class="tick">
          <input
            type="checkbox"
            id="chkTaxableAddMaterial"
            .checked=${live(isTaxable)}
            @change=${({ target }: Event) =>
              typed.change({ isTaxable: (target as HTMLInputElement).checked })}
          />
          TAXABLE
        </label>`,
      fields,
    );
  }
  draw();

  // Who cancels doesn't want what was typed either.
  holdBack(async () => {
    await typed.discard();
    return true;
  }, signal);
  bindEvent(save, 'click', async () => {
    const taken = typed.value;
    const fault = faultIn(taken);
    if (fault) return nalert(fault);
    const created = await createMaterial(taken, args);
    if (typeof created !== 'string') {
      say(STRINGS.MATERIAL_ADDED_SUCCESS);
      await typed.discard(taken);
      await answer(created);
    } else if (!signal.aborted) await nalert(created);
  });
}

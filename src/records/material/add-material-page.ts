/** The page that creates a material which its building doesn't list yet. */
import { html, nothing, render } from 'lit-html';
import type { Markup, Material } from '../../buildings/building.ts';
import { getPMO } from '../../core/session/session.ts';
import { nalert } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { byName } from '../../core/text/by-name.ts';
import { NO_CHOICE } from '../../core/text/decode.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { showFault } from '../../kit/controls/fault.ts';
import { textField, tick } from '../../kit/controls/fields.ts';
import { say, sayNotDone } from '../../kit/news.ts';
import { holdBack, mayDiscard } from '../../kit/leaving.ts';
import { newDraft } from '../../kit/new-draft.ts';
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
const IDS = {
  category: 'ddCategoryAddMaterial',
  name: 'txtNameAddMaterial',
  cost: 'txtCostAddMaterial',
};
const NOTHING: NewMaterial = { category: '0', name: '', cost: '0', markup: '0', isTaxable: false };

export async function pageAddMaterialShown({
  args,
  answer,
  signal,
}: Visit<'pageAddMaterial'>): Promise<void> {
  bindEvent('btnCancelAddMaterial', 'click', goBackOne);
  const [fields, save] = [getDOM('addMaterialFields'), getDOM('btnSaveAddMaterial')];
  const draftKey = `newMaterial_${args.buildingId}`;
  const typed = await newDraft({ draftKey, untouched: NOTHING, content: fields }, signal);
  const categories = [NO_CHOICE, ...getPMO().materialCategories.toSorted(byName)];
  // The material is for the whole building, so it gets the standard markups and not a tenant's own.
  const markups = args.markups.map((one) => ({ ...one, id: one.defaultId || one.id }));

  /** A choice that is no longer in its list counts as not made. */
  function entered(): NewMaterial {
    const { category, markup, ...others } = typed.value;
    return {
      ...others,
      category: categories.some(({ id }) => id === category) ? category : NOTHING.category,
      markup: markups.some(({ id }) => id === markup) ? markup : NOTHING.markup,
    };
  }

  function draw(): void {
    const { category, name, cost, markup: chosen, isTaxable } = entered();
    render(
      html`${choice({
        id: IDS.category,
        label: 'CATEGORY',
        rows: categories,
        chosen: categories.find(({ id }) => id === category),
        choose({ id }) {
          typed.change({ category: id });
          draw();
        },
        isRequired: true,
      })}
      ${textField({
        id: IDS.name,
        label: 'NAME',
        isRequired: true,
        value: name,
        change: (text) => typed.change({ name: text }),
        longest: LONGEST_NAME,
      })}
      ${textField({
        id: IDS.cost,
        label: 'COST',
        isRequired: true,
        value: cost,
        change: (text) => typed.change({ cost: text }),
        keyboard: 'decimal',
      })}
      ${
        markups.length > 1
          ? choice({
              id: 'ddMarkupAddMaterial',
              label: 'MARKUP',
              rows: markups,
              chosen: markups.find(({ id }) => id === chosen),
              choose({ id }) {
                typed.change({ markup: id });
                draw();
              },
            })
          : nothing
      }
      ${tick({
        id: 'chkTaxableAddMaterial',
        label: 'TAXABLE',
        isTicked: isTaxable,
        change: (isNowTaxable) => typed.change({ isTaxable: isNowTaxable }),
      })}`,
      fields,
    );
  }
  draw();

  let isCreating = false;
  // Who doesn't wait for the server loses nothing.
  holdBack(() => isCreating || mayDiscard(typed), signal);
  bindEvent(save, 'click', async () => {
    const submitted = typed.value;
    const material = entered();
    const fault = faultIn(IDS, material);
    if (fault) return showFault(fault);
    // What is typed while the server is asked would not be in it.
    fields.inert = isCreating = true;
    const created = await createMaterial(material, args).finally(
      () => (fields.inert = isCreating = false),
    );
    if (typeof created !== 'string') {
      say(STRINGS.MATERIAL_ADDED_SUCCESS);
      await typed.discard(submitted);
      await answer(created);
    } else if (signal.aborted) sayNotDone(`Not created: ${material.name.trim()}`);
    else await nalert(created);
  });
}

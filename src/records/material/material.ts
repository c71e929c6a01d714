/** Material used on a record: what there is to choose from, and the write that sends it. */
import { material, type Building, type Markup, type Material } from '../../buildings/building.ts';
import { addition } from '../../core/queue/touched-parts.ts';
import { getPMO } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { byName, sortedByName } from '../../core/text/by-name.ts';
import { canBeChosen, type Named } from '../../core/text/decode.ts';
import type { Billing } from '../charges/billing-fields.ts';

const NONE = material({ id: 0, name: '-- Select --' });
export const CREATE_NEW = material({ id: -1, name: '-- Create New --' });

/** The kinds of material that the building has, after the row for all of them. */
export function categoriesOf(building: Building | undefined): readonly Named[] {
  const names = new Map<string, string>();
  for (const { categoryId, categoryName } of building?.materials ?? []) {
    if (Number(categoryId) > 0 && categoryName) names.set(categoryId, categoryName);
  }
  return [NONE, ...Array.from(names, ([id, name]) => ({ id, name })).toSorted(byName)];
}

/** The materials of one category, or all, after the rows for no choice and for a new material. */
export function materialsOf(
  building: Building | undefined,
  categoryId: string,
): readonly Material[] {
  const all = sortedByName(building?.materials ?? []);
  const some = categoryId === '0' ? all : all.filter((one) => one.categoryId === categoryId);
  // A new material needs a category.
  const mayCreate = building?.allowMaterialCreate && getPMO().materialCategories.some(canBeChosen);
  return [NONE, ...(mayCreate ? [CREATE_NEW] : []), ...some];
}

/** At least one piece. A negative number returns what was taken too much. */
export function isQuantity(text: string): boolean {
  const quantity = Number(text);
  return Number.isFinite(quantity) && Math.trunc(quantity) !== 0;
}

interface Used extends Pick<Billing, 'note' | 'billTo'> {
  readonly material: Material;
  /** As typed. */
  readonly quantity: string;
  readonly markup: Markup | undefined;
  readonly isBillable: boolean;
}

export function addMaterial({ material: used, quantity, markup, isBillable, note, billTo }: Used) {
  return {
    parameters: {
      fsbmt: 'submitAddMaterial' as const,
      billable: isBillable || '',
      pdqty: quantity,
      pdcost: used.cost,
      mcat: used.categoryId,
      pdm: used.id,
      chrg: markup?.id ?? '0',
      note,
      ...(billTo && { billing_to_org_id: billTo }),
    },
    touches: addition('material'),
    pending: `${used.name} x ${quantity}${STRINGS.PENDING}`,
  };
}

/**
 * What labor and material cost in a building. The organization's rates, markups and materials, if it has any,
 * replace those of the building; a tenant's own terms replace both.
 */
import { getPMO } from '../core/session/session.ts';
import { storedByKey } from '../core/store/stored.ts';
import { id, list, record } from '../core/text/decode.ts';
import { markup, material, rate, type Building, type Markup, type Material } from './building.ts';
import { getBuilding } from './buildings.ts';

type Charges = ReturnType<typeof decodeCharges>;

export function chargesKey(buildingId: string): string {
  return `buildingCharges${getPMO().id}_${buildingId}`;
}

const readCharges = storedByKey((json) => {
  const [charges] = list(record(json)['data'], decodeCharges);
  return charges ?? decodeCharges({});
});

/**
 * The building with the charges for this tenant; undefined if it is not on the device. Its own markups of material
 * are only for PM tasks and inspections, so work orders don't offer them.
 */
export async function getChargedBuilding(
  buildingId: string,
  tenantId = '',
  { offersOwnMaterialMarkups = true } = {},
): Promise<Building | undefined> {
  const [building, charges] = await Promise.all([
    getBuilding(buildingId),
    readCharges(chargesKey(buildingId)),
  ]);
  if (!building) return undefined;
  const materialsMarkup = offersOwnMaterialMarkups
    ? building.materialsMarkup
    : [NO_MATERIAL_MARKUP];
  return { ...building, ...listsFor(charges, { ...building, materialsMarkup }, tenantId) };
}

function listsFor(charges: Charges, building: Building, tenantId: string) {
  const terms = charges.tenantOrgs.find((tenant) => tenant.id === tenantId);
  const laborRates = onTerms(charges.laborRates, terms?.laborRates);
  const laborMarkups = onTerms(charges.laborRateMarkups, terms?.laborRateMarkups);
  const materialMarkups = onTerms(charges.materialMarkups, terms?.materialMarkups);
  // Materials that were created on this phone may be among the organization's by now.
  const isNew = (one: Material) => !charges.materials.some(({ id: known }) => known === one.id);
  return {
    laborRates: laborRates.length > 0 ? [NO_RATE, ...laborRates] : building.laborRates,
    laborMarkups:
      laborMarkups.length > 0 ? [NO_LABOR_MARKUP, ...laborMarkups] : building.laborMarkups,
    materials:
      charges.materials.length > 0
        ? [...charges.materials, ...building.addedMaterials.filter(isNew)]
        : building.materials,
    materialsMarkup:
      materialMarkups.length > 0
        ? [NO_MATERIAL_MARKUP, ...materialMarkups]
        : building.materialsMarkup,
  };
}

const NO_RATE = rate({ id: 0, name: '-- Select Labor Rate --' });
const NO_LABOR_MARKUP = markup({ id: 0, name: '-- Select Labor Rate Markup --' });
const NO_MATERIAL_MARKUP = markup({ id: 0, name: '-- Select Material Markup --' });

function onTerms<Row extends Markup>(rows: readonly Row[], terms: readonly Row[] = []): Row[] {
  return rows.map((row) => terms.find(({ defaultId }) => defaultId === row.id) ?? row);
}

function decodeCharges(value: unknown) {
  const fields = record(value);
  return {
    ...decodeTerms(value),
    materials: list(fields['materials'], material),
    tenantOrgs: list(fields['tenantOrgs'], (tenant) => ({
      id: id(record(tenant)['id']),
      ...decodeTerms(tenant),
    })),
  };
}

function decodeTerms(value: unknown) {
  const fields = record(value);
  return {
    laborRates: list(fields['laborRates'], rate),
    laborRateMarkups: list(fields['laborRateMarkups'], markup),
    materialMarkups: list(fields['materialMarkups'], markup),
  };
}

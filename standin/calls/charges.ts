/** What work and material cost in each building, with the terms of its tenants. */
import { LABOR_MARKUPS, MATERIAL_MARKUPS, termsOf } from '../data/charges.ts';
import { askedBuilding } from './buildings.ts';
import { refuse, type Asked } from './route.ts';

export function listCharges(asked: Asked): object {
  const building = askedBuilding(asked);
  if (!building) return refuse('You have no access to this building.');
  const { id, laborRates, materials, tenants } = building;
  return {
    data: [
      {
        buildingId: id,
        laborRates,
        laborRateMarkups: LABOR_MARKUPS,
        materials,
        materialMarkups: MATERIAL_MARKUPS,
        // Only the first tenant of each building has prices of its own.
        tenantOrgs: tenants.slice(0, 1).map((tenant) => ({ id: tenant.id, ...termsOf(tenant.id) })),
      },
    ],
  };
}

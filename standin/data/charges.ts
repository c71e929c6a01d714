/** The prices of labor and material, and the markups on them. */

interface Markup {
  readonly id: number;
  readonly name: string;
}

export interface Rate extends Markup {
  readonly cost: number;
  /** The id of its usual markup, 0 for none. */
  readonly defaultMarkup: number;
}

/**
 * defaultMarkup points to an id in LABOR_MARKUPS, so the two lists have to be changed together.
 */
export const LABOR_RATES: readonly Rate[] = [
  { id: 31, name: 'Building Engineer', cost: 68, defaultMarkup: 41 },
  { id: 32, name: 'Building Engineer, After Hours', cost: 102, defaultMarkup: 42 },
  { id: 33, name: 'Electrician', cost: 85, defaultMarkup: 41 },
  { id: 34, name: 'Porter', cost: 39.5, defaultMarkup: 0 },
];

export const LABOR_MARKUPS: readonly Markup[] = [
  { id: 42, name: 'Overtime 25%' },
  { id: 41, name: 'Administration 10%' },
];

export const MATERIAL_MARKUPS: readonly Markup[] = [
  { id: 61, name: 'Handling 15%' },
  { id: 62, name: 'Special Order 20%' },
];

/**
 * The order matters: ids of categories and materials are counted from the places in this table, so
 * a new entry in the middle shifts the ids after it.
 */
const STOCK: Record<string, readonly (readonly [name: string, cost: number])[]> = {
  'HVAC Supplies': [
    ['Air Filter 20 x 25 x 2', 11.4],
    ['Thermostat, Programmable', 86],
    ['V-Belt A42', 9.75],
  ],
  Electrical: [
    ['LED Tube 4 ft', 8.2],
    ['Ballast, 2 Lamps', 24.5],
    ['Outlet, 20 A', 4.1],
  ],
  Plumbing: [
    ['Flush Valve Repair Kit', 31],
    ['Faucet Cartridge', 18.9],
    ['Supply Line 20 in', 7.6],
  ],
  'Doors & Locks': [
    ['Door Closer', 142],
    ['Key Blank', 1.85],
  ],
};

export interface Material extends Rate {
  readonly categoryId: number;
  readonly categoryName: string;
}

/**
 * Counts from 1 in the order of STOCK, just as categoryId does in MATERIALS; the two must stay in
 * step.
 */
export const MATERIAL_CATEGORIES = Object.keys(STOCK).map((name, index) => ({
  id: index + 1,
  name,
}));

/**
 * The Faucet Cartridge is second in the third category, so its id is 500 + 2 * 10 + 1 = 521 and
 * its categoryId 3. Ten ids are set aside for each category, and an eleventh material would take
 * the first id of the next. Material that costs more than 100 has the special order markup, here
 * only the Door Closer at 142.
 */
export const MATERIALS: readonly Material[] = Object.entries(STOCK).flatMap(
  ([categoryName, materials], index) =>
    materials.map(([name, cost], place) => ({
      id: 500 + index * 10 + place,
      name,
      categoryId: index + 1,
      categoryName,
      cost,
      defaultMarkup: cost > 100 ? 62 : 61,
    })),
);

/** The prices that the tenant with this id has agreed upon, in place of the usual ones. */
export function termsOf(id: number) {
  // Each entry carries the tenant's id as its own and names in defaultId the usual one that it
  // replaces: the engineer of rate 31 costs 59 and not 68, markup 41 is 5% and not 10%, and markup
  // 61 is 8% and not 15%.
  return {
    laborRates: [
      {
        id,
        defaultId: 31,
        name: 'Building Engineer, by Contract',
        cost: 59,
        defaultMarkup: 41,
      },
    ],
    laborRateMarkups: [{ id, defaultId: 41, name: 'Administration 5%' }],
    materialMarkups: [{ id, defaultId: 61, name: 'Handling 8%' }],
  };
}

/** What the user can look for in a list: each field offers what there is under those before it. */
import { getBuilding, getPartialBuildingList } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import type { Named } from '../../core/text/decode.ts';
import { choice } from '../../kit/controls/choice.ts';
import type { Filters } from './lists.ts';

export type Rows = Readonly<Partial<Record<keyof Filters, readonly Named[]>>>;

const UNASSIGNED = '-- Unassigned --';

/** The building that all is about for a user who has one; '0' for others. */
export async function onlyBuilding(): Promise<string> {
  const [building, ...others] = await getPartialBuildingList('names');
  return building && others.length === 0 ? building.buildingId : '0';
}

/** The rows to choose from, each time after the one for all; a field with nothing to choose is left out. */
export async function rowsFor(
  fields: readonly (keyof Filters)[],
  { buildingId }: Filters,
): Promise<Rows> {
  const buildings = await getPartialBuildingList('names');
  const only = await onlyBuilding();
  const site = buildingId === '0' ? only : buildingId;
  const session = getPMO();

  const offers: Readonly<
    Record<keyof Filters, () => Promise<readonly Named[]> | readonly Named[]>
  > = {
    buildingId: () => [
      { id: '0', name: `-- All ${session.referToBuildingAsPlural} --` },
      ...(only === '0' ? buildings : []).map(({ buildingId: id, buildingName: name }) => ({
        id,
        name,
      })),
    ],
    async suiteId() {
      const { allFloors = [] } = (site !== '0' && (await getBuilding(site))) || {};
      const suites = allFloors.flatMap((floor) =>
        floor.suites.map(({ id, name }) => ({ id, name: `${floor.name}/${name}` })),
      );
      return [{ id: '0', name: '-- All Floor/Suite --' }, ...suites];
    },
    equipmentCategoryTypesId: () => [
      { id: '0', name: '-- All Equipment Categories --' },
      ...session.equipmentCategoryTypes,
    ],
    async assigneeId() {
      const all = await getPartialBuildingList('assignees');
      const { assignees = [] } = all.find((one) => one.buildingId === site) ?? all[0] ?? {};
      const people = assignees.filter(({ name }) => name !== UNASSIGNED);
      return [{ id: '0', name: '-- All Assignees --' }, ...people];
    },
  };
  const rows = await Promise.all(
    fields.map(async (field) => [field, await offers[field]()] as const),
  );
  return Object.fromEntries(rows.filter(([, { length }]) => length > 1));
}

/** The same with the choices that still hold: nobody could see what else makes a list so short. */
export async function offerFilters<Chosen extends Filters>(
  fields: readonly (keyof Filters)[],
  chosen: Chosen,
): Promise<readonly [Chosen, Rows]> {
  const rows = await rowsFor(fields, chosen);
  const gone = fields.filter(
    (field) => chosen[field] !== '0' && !rows[field]?.some(({ id }) => id === chosen[field]),
  );
  if (gone.length === 0) return [chosen, rows];
  const forAll = Object.fromEntries(gone.map((field) => [field, '0']));
  return offerFilters(fields, { ...chosen, ...forAll });
}

const LABELS: Readonly<Record<keyof Filters, string>> = {
  buildingId: 'Building',
  suiteId: 'Floor and Suite',
  equipmentCategoryTypesId: 'Equipment Category',
  assigneeId: 'Assignee',
};

export function filterFields(
  rows: Rows,
  filters: Filters,
  choose: (changes: Partial<Filters>) => unknown,
) {
  return (Object.keys(rows) as (keyof Filters)[]).map((field) =>
    choice({
      id: `pmList_BOFILTER_${field}`,
      label: LABELS[field],
      isPlain: true,
      rows: rows[field]!,
      chosen: rows[field]!.find(({ id }) => id === filters[field]),
      // What was chosen below it may not be there any more.
      choose: ({ id }) =>
        choose(
          field === 'buildingId'
            ? { buildingId: id, suiteId: '0', assigneeId: '0' }
            : { [field]: id },
        ),
    }),
  );
}

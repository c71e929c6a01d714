/** The filters above the lists of PM tasks. */
import { getBuilding, getPartialBuildingList } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import { buildingFilter } from '../../records/list/building-filter.ts';
import type * as records from '../../records/list/filters.ts';

/** These names are also stored with the user's choices. */
export type FilterName = 'buildingId' | 'suiteId' | 'equipmentCategoryTypesId' | 'assigneeId';
export type Chosen = records.Chosen<FilterName>;

const elementId = (name: FilterName) => `pmList_BOFILTER_${name}`;
const UNASSIGNED = '-- Unassigned --';

export const FILTERS = {
  buildingId: () => buildingFilter(elementId('buildingId')),
  suiteId: async ({ buildingId: building }: Chosen) => {
    const { allFloors = [] } = (building && (await getBuilding(building.id))) || {};
    const suites = allFloors.flatMap((floor) =>
      floor.suites.map(({ id, name }) => ({ id, name: `${floor.name}/${name}` })),
    );
    return {
      id: elementId('suiteId'),
      label: 'Floor and Suite',
      rows: [{ id: '0', name: '-- All Floor/Suite --' }, ...suites],
    };
  },
  equipmentCategoryTypesId: () => ({
    id: elementId('equipmentCategoryTypesId'),
    label: 'Equipment Category',
    rows: [{ id: '0', name: '-- All Equipment Categories --' }, ...getPMO().equipmentCategoryTypes],
    isIndependent: true,
  }),
  assigneeId: async ({ buildingId: building }: Chosen) => {
    const all = await getPartialBuildingList('assignees');
    const { assignees = [] } = all.find((one) => one.buildingId === building?.id) ?? all[0] ?? {};
    const people = assignees.filter(({ name }) => name !== UNASSIGNED);
    return {
      id: elementId('assigneeId'),
      label: 'Assignee',
      rows: [{ id: '0', name: '-- All Assignees --' }, ...people],
    };
  },
} as const satisfies records.Filters<FilterName>;

/** The filters of the list. The assignees and types that they offer depend on the building. */
import { getPartialBuildingList } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import type { Chosen, Filters } from '../../records/list/filters.ts';
import { mayExtend, type ImpairmentRow } from '../impairment.ts';
import { impairmentTypes } from '../repository.ts';
import { typesOf } from '../types.ts';

export type Name = 'building' | 'assignee' | 'type' | 'status';

/** The id for all assignees; without a choice the user sees their own impairments. */
const ALL = 'all';

export const FILTERS: Filters<Name> = {
  async building() {
    const buildings = await getPartialBuildingList('namesForImpairments');
    const offered = buildings.filter(({ hasImpairmentModule }) => hasImpairmentModule);
    return {
      id: 'ddBuildingImp',
      label: getPMO().referToBuildingAs.toUpperCase(),
      rows: [
        { id: '0', name: `-- All ${getPMO().referToBuildingAsPlural.toLowerCase()} --` },
        ...offered.map(({ buildingId: id, buildingName: name }) => ({ id, name })),
      ],
    };
  },
  async assignee({ building }) {
    const buildings = await getPartialBuildingList('assignees');
    const { assignees = [] } =
      buildings.find(({ buildingId }) => buildingId === building?.id) ?? {};
    return {
      id: 'ddAssigneeImp',
      label: 'ASSIGNEE',
      allId: ALL,
      rows: [
        { id: '0', name: '-- Assigned to me --' },
        { id: ALL, name: '-- All assignees --' },
        ...assignees.filter(({ id }) => id !== getPMO().lprty && Number(id) > 0),
      ],
    };
  },
  async type({ building }) {
    const known = await impairmentTypes.read();
    const types = known && building ? typesOf(known, building.id) : known?.types;
    return {
      id: 'ddTypeImp',
      label: 'IMPAIRMENT TYPE',
      isIndependent: true,
      rows: [{ id: '0', name: '-- All types --' }, ...(types ?? [])],
    };
  },
  status: () => ({
    id: 'ddStatusImp',
    label: 'STATUS',
    isIndependent: true,
    allId: '',
    rows: getPMO().impairmentStatuses.map(({ id }) => ({ id, name: id })),
  }),
};

export function matching({ building, assignee, type, status }: Chosen<Name>) {
  const party = assignee?.id ?? getPMO().lprty;
  return (row: ImpairmentRow): boolean =>
    (!status || hasStatus(row, status.id)) &&
    (!building || row.site === building.id) &&
    (party === ALL || row.assignToId === party) &&
    (!type || row.impairmentTypeId === type.id);
}

/** Extended and overdue impairments count as open, too. */
const hasStatus = (row: ImpairmentRow, status: string) =>
  row.status === status || (status === 'Open' && mayExtend(row));

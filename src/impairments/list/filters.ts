/** Which impairments the user wants to see. Each building has its own people and types. */
import { getPartialBuildingList } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import type { Chosen, Filters } from '../../records/list/filters.ts';
import { mayExtend, type ImpairmentRow } from '../impairment.ts';
import { impairmentTypes } from '../repository.ts';
import { typesOf } from '../types.ts';

export type Name = 'building' | 'assignee' | 'type' | 'status';

/** For everybody; without a choice the user sees their own. */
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

/** Whatever is out of service now is open, be it extended or overdue. */
const hasStatus = (row: ImpairmentRow, status: string) =>
  row.status === status || (status === 'Open' && mayExtend(row));

/** The lists that a user can open, and how the server is asked for each. */
import type { Parameters } from '../../core/requests/builders.ts';
import type { Session } from '../../core/session/session.ts';
import type { Named } from '../../core/text/decode.ts';
import type { Filters } from '../../records/list/filters.ts';
import { equipmentReference, referenceParameters } from '../../records/reference.ts';
import { FILTERS, type Chosen, type FilterName } from './filters.ts';

interface ShownList {
  readonly title: (session: Session) => string;
  readonly filters: Filters<FilterName>;
  /** `equipmentId` is the machine of the list `equipment`; '' for other lists. */
  readonly parameters: (chosen: Chosen, equipmentId: string) => Parameters;
}

const { buildingId, suiteId, equipmentCategoryTypesId, assigneeId } = FILTERS;
const TASK_LIST = { subTT: 'TaskList' };

const idOf = (row: Named | undefined) => row?.id ?? '0';

/** The parameters for those filters that are set. */
const given = (rows: Readonly<Record<string, Named | undefined>>) =>
  Object.fromEntries(Object.entries(rows).flatMap(([name, row]) => (row ? [[name, row.id]] : [])));

const inBuilding =
  (qt: string) =>
  ({ buildingId: building }: Chosen): Parameters =>
    building
      ? { ...TASK_LIST, qt, id_site: building.id }
      : { QORSrch: 'searching...', ...TASK_LIST, qt };

export const LISTS = {
  mine: {
    title: () => 'My PM Tasks',
    filters: { buildingId, suiteId, equipmentCategoryTypesId },
    parameters: (chosen) => ({
      ...TASK_LIST,
      qt: 'qtmy',
      id_site: idOf(chosen.buildingId),
      ...given({ srchlocid: chosen.suiteId, srcheqcatid: chosen.equipmentCategoryTypesId }),
    }),
  },
  critical: {
    title: () => 'Critical PM',
    filters: { buildingId },
    parameters: inBuilding('qtc'),
  },
  overdue: {
    title: () => 'Overdue PM',
    filters: { buildingId },
    parameters: inBuilding('qtopm'),
  },
  building: {
    title: ({ referToBuildingAs }) => `PM by ${referToBuildingAs}`,
    filters: { buildingId },
    parameters: (chosen) => ({ ...TASK_LIST, qt: 'qtbb', id_site: idOf(chosen.buildingId) }),
  },
  assignee: {
    title: () => 'PM by Assignee',
    filters: { buildingId, assigneeId },
    parameters: (chosen) => ({
      ...TASK_LIST,
      qt: 'qtba',
      ...(chosen.assigneeId
        ? given({ srchAssignee: chosen.assigneeId, id_site: chosen.buildingId })
        : { id_site: idOf(chosen.buildingId) }),
    }),
  },
  equipment: {
    title: () => 'Open Tasks',
    filters: {},
    parameters: (_, id) => ({
      subTT: 'getPMTasksByEquipmentId',
      ...referenceParameters(equipmentReference(id)),
    }),
  },
} as const satisfies Record<string, ShownList>;

export type TaskListName = keyof typeof LISTS;

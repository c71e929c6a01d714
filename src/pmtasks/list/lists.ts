/** The lists that a user can open, and how the server is asked for each. */
import type { Parameters } from '../../core/requests/builders.ts';
import type { Session } from '../../core/session/session.ts';
import { equipmentReference, refer } from '../../records/reference.ts';

/** Ids; '0' for all. */
export interface Filters {
  readonly buildingId: string;
  readonly suiteId: string;
  readonly equipmentCategoryTypesId: string;
  readonly assigneeId: string;
}

export const ALL: Filters = {
  buildingId: '0',
  suiteId: '0',
  equipmentCategoryTypesId: '0',
  assigneeId: '0',
};

interface ShownList {
  readonly title: (session: Session) => string;
  /** In their order. */
  readonly filters: readonly (keyof Filters)[];
  /** `equipmentId` names the machine that the list is about. */
  readonly parameters: (filters: Filters, equipmentId: string) => Parameters;
}

const TASK_LIST = { subTT: 'TaskList' };

/** Parameters for those filters that are chosen. */
const chosen = (filters: Readonly<Record<string, string>>) =>
  Object.fromEntries(Object.entries(filters).filter(([, id]) => id !== '0'));

const inBuilding =
  (qt: string) =>
  ({ buildingId }: Filters): Parameters =>
    buildingId === '0'
      ? { QORSrch: 'searching...', ...TASK_LIST, qt }
      : { ...TASK_LIST, qt, id_site: buildingId };

export const LISTS = {
  mine: {
    title: () => 'My Tasks',
    filters: ['buildingId', 'suiteId', 'equipmentCategoryTypesId'],
    parameters: ({ buildingId, suiteId, equipmentCategoryTypesId }) => ({
      ...TASK_LIST,
      qt: 'qtmy',
      id_site: buildingId,
      ...chosen({ srchlocid: suiteId, srcheqcatid: equipmentCategoryTypesId }),
    }),
  },
  critical: {
    title: () => 'Critical PM',
    filters: ['buildingId'],
    parameters: inBuilding('qtc'),
  },
  overdue: {
    title: () => 'Overdue PM',
    filters: ['buildingId'],
    parameters: inBuilding('qtopm'),
  },
  building: {
    title: ({ referToBuildingAs }) => `PM by ${referToBuildingAs}`,
    filters: ['buildingId'],
    parameters: ({ buildingId }) => ({ ...TASK_LIST, qt: 'qtbb', id_site: buildingId }),
  },
  assignee: {
    title: () => 'PM by Assignee',
    filters: ['buildingId', 'assigneeId'],
    parameters: ({ buildingId, assigneeId }) => ({
      ...TASK_LIST,
      qt: 'qtba',
      ...chosen({ srchAssignee: assigneeId }),
      ...(assigneeId === '0' ? { id_site: buildingId } : chosen({ id_site: buildingId })),
    }),
  },
  equipment: {
    title: () => 'Equipment PM Tasks',
    filters: [],
    parameters: (_, id) => ({
      subTT: 'getPMTasksByEquipmentId',
      ...refer(equipmentReference(id)),
    }),
  },
} as const satisfies Record<string, ShownList>;

export type ListName = keyof typeof LISTS;

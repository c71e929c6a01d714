/** The lists that a user can open from the work-orders menu, and the way to them. */
import type { Session } from '../../core/session/session.ts';
import { transition } from '../../kit/pages.ts';
import { MINE, UNASSIGNED, type WorkOrderList } from '../loaders.ts';

export type ListName = 'mine' | 'unassigned';

export interface ShownList {
  readonly name: ListName;
  readonly title: string;
  readonly source: WorkOrderList;
  /** Whether the user can look at one building alone. */
  readonly hasBuildingFilter: (session: Session) => boolean;
}

export const LISTS = {
  mine: {
    name: 'mine',
    title: 'My Work Orders',
    source: MINE,
    hasBuildingFilter: ({ vendorEmployee }) => vendorEmployee,
  },
  unassigned: {
    name: 'unassigned',
    title: 'Unassigned',
    source: UNASSIGNED,
    hasBuildingFilter: () => true,
  },
} as const satisfies Record<ListName, ShownList>;

let opened: ShownList = LISTS.mine;

export function openList(name: ListName): Promise<boolean> {
  opened = LISTS[name];
  return transition('pageWOList');
}

export function openedList(): ShownList {
  return opened;
}

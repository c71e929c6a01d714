/** The lists that a user can open from the work-orders menu: kept here, or picked by the server. */
import type { Session } from '../../core/session/session.ts';
import { PICKED, type PickedName } from './picked/filters.ts';
import { MINE, UNASSIGNED, type WorkOrderList } from '../loaders.ts';

export type OfflineName = keyof typeof LISTS;
export type ListName = OfflineName | PickedName;

export const isPicked = (name: ListName): name is PickedName => Object.hasOwn(PICKED, name);

export function titleOf(name: ListName, session: Session): string {
  return isPicked(name) ? PICKED[name].title(session) : LISTS[name].title;
}

export interface ShownList {
  readonly title: string;
  readonly source: WorkOrderList;
  /** Whether the user can look at one building alone. */
  readonly hasBuildingFilter: (session: Session) => boolean;
}

export const LISTS = {
  mine: {
    title: 'My Work Orders',
    source: MINE,
    hasBuildingFilter: ({ vendorEmployee }) => vendorEmployee,
  },
  unassigned: {
    title: 'Unassigned',
    source: UNASSIGNED,
    hasBuildingFilter: () => true,
  },
} as const satisfies Record<string, ShownList>;

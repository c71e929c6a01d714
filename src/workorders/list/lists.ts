/** The lists that a user can open from the work-orders menu. */
import type { Session } from '../../core/session/session.ts';
import { MINE, UNASSIGNED, type WorkOrderList } from '../loaders.ts';

export type ListName = keyof typeof LISTS;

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

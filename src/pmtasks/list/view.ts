/** The user's filters and sort order of a list. Those of their own tasks are stored, others are forgotten. */
import { getPMO } from '../../core/session/session.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { Stored } from '../../core/store/stored.ts';
import { record } from '../../core/text/decode.ts';
import { viewSettingsFor, saveViewSettings } from '../../records/list/view-settings.ts';
import type { Ids } from '../../records/list/filters.ts';
import type { FilterName } from './filters.ts';
import type { TaskListName } from './lists.ts';
import type { Sort } from './sorting.ts';

export type View = Ids<FilterName> & Sort;

const AT_FIRST: View = { sortingPmType: 'dueDate', isDesc: false };

const mine = new Stored<View>(
  () => `pmMyTasksView${getPMO().id}`,
  (json) => ({ ...AT_FIRST, ...record(json) }),
  AT_FIRST,
);

export async function readView(list: TaskListName): Promise<View> {
  return list === 'mine' ? mine.read() : viewSettingsFor(`pms ${list}`, AT_FIRST);
}

/** Preselects a building, which the user can change. */
export const preselectBuilding = (buildingId: string) =>
  saveViewSettings('pms building', { buildingId });

export async function keepView(list: TaskListName, view: View): Promise<void> {
  if (list === 'mine') await tryStore(mine.write(view));
  else saveViewSettings(`pms ${list}`, view);
}

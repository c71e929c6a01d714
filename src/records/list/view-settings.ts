/** The user's filters and sort order of each list. They last until the user is back at the main menu. */
import { onTransition } from '../../kit/pages.ts';
import type { ModuleName } from '../../sync/modules.ts';

/** The module is part of the name, since several modules have a list "mine". */
type ListId = `${ModuleName} ${string}`;

const settings = new Map<string, object>();
onTransition((page) => {
  if (page === 'pageMenu') settings.clear();
});

export function viewSettingsFor<View extends object>(list: ListId, defaults: View): View {
  return { ...defaults, ...settings.get(list) };
}

export function saveViewSettings(list: ListId, changes: object): void {
  settings.set(list, { ...settings.get(list), ...changes });
}

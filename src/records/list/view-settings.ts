/** How the user looks at each list: their filters and sort last until they are back at the main menu. */
import { onTransition } from '../../kit/pages.ts';
import type { ModuleName } from '../../sync/modules.ts';

/** Each module has its own: several have a list of what is "mine". */
type ListId = `${ModuleName} ${string}`;

const made = new Map<string, object>();
onTransition((page) => {
  if (page === 'pageMenu') made.clear();
});

/** The choices for a list, the given ones at first. */
export function viewSettingsFor<Choices extends object>(list: ListId, atFirst: Choices): Choices {
  return { ...atFirst, ...made.get(list) };
}

export function saveViewSettings(list: ListId, changes: object): void {
  made.set(list, { ...made.get(list), ...changes });
}

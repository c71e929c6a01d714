/** How the user looks at each list: their filters and sort last until they are back at the main menu. */
import { onTransition } from '../../kit/pages.ts';

const made = new Map<string, object>();
onTransition((page) => {
  if (page === 'pageMenu') made.clear();
});

/** The choices for the list of this name, the given ones at first. */
export function choicesFor<Choices extends object>(list: string, atFirst: Choices): Choices {
  return { ...atFirst, ...made.get(list) };
}

export function choose(list: string, changes: object): void {
  made.set(list, { ...made.get(list), ...changes });
}

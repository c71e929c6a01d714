/** How the user has last looked at each list: kept until they are back at the main menu. */
import { onTransition } from '../../kit/pages.ts';

export interface Choices {
  /** A place in the list of sorts. */
  readonly sort: number;
  /** A building's id, '0' for all. */
  readonly buildingId: string;
}

const NONE: Choices = { sort: 0, buildingId: '0' };
const made = new Map<string, Choices>();
onTransition((page) => {
  if (page === 'pageMenu') made.clear();
});

export function choicesFor(list: string): Choices {
  return made.get(list) ?? NONE;
}

export function choose(list: string, changes: Partial<Choices>): void {
  made.set(list, { ...choicesFor(list), ...changes });
}

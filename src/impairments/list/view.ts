/** How the user looks at the impairments: it lasts until they are back at the main menu. */
import { getLastAccessedBuilding } from '../../buildings/last-building.ts';
import { getPMO } from '../../core/session/session.ts';
import { choicesFor, choose } from '../../records/list/choices.ts';
import { getLastImpairmentType } from '../repository.ts';
import type { Chosen } from './filters.ts';

const LIST = 'impairments all';

export interface View extends Chosen {
  readonly areFiltersHidden: boolean;
}

/** Begins with what the user was last concerned with, and holds that: opening a record changes no list. */
export async function readView(): Promise<View> {
  const [building, type] = await Promise.all([getLastAccessedBuilding(), getLastImpairmentType()]);
  const { lprty: assignee } = getPMO();
  const atFirst = { status: 'Open', building, assignee, type, areFiltersHidden: false };
  const view = choicesFor(LIST, atFirst);
  choose(LIST, view);
  return view;
}

export function keepView(changes: Partial<View>): void {
  choose(LIST, changes);
}

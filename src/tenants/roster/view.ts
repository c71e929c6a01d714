/** The user's choices in the roster. They last until the log-out; the building is stored, too. */
import { getPMO } from '../../core/session/session.ts';
import { stay } from '../../core/session/stay.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { getKV, setKV } from '../../core/store/store.ts';
import type { RosterView } from './arrange.ts';

const key = () => `tenantRosterBuilding${getPMO().id}`;

interface Choices extends RosterView {
  readonly buildingId?: string;
}

const INITIAL: Choices = { sorting: 'Sort by Tenant', lookup: '' };
const choices = new WeakMap<AbortSignal, Choices>();

export function currentView(): Choices {
  return choices.get(stay()) ?? INITIAL;
}

/** The id of the building; '' until one was chosen. */
export async function rosterBuilding(): Promise<string> {
  return currentView().buildingId ?? (await getKV(key()));
}

export async function chooseBuilding(buildingId: string): Promise<void> {
  changeView({ buildingId });
  await tryStore(setKV(key(), buildingId));
}

export function changeView(changes: Partial<Choices>): void {
  choices.set(stay(), { ...currentView(), ...changes });
}

/**
 * Everything that the rest of the client knows of a module. It says so once, when the client starts,
 * and nobody names it: its tile appears where the user may see it, and its records open from anywhere.
 */
import { RequestFailure } from '../core/requests/failure.ts';
import { getPMO, type Session } from '../core/session/session.ts';
import { stay } from '../core/session/stay.ts';
import { nalert } from '../core/strings/alerts.ts';
import { tellFailure } from '../kit/failures.ts';
import { sayWhile } from '../kit/news.ts';
import { jumpTo, mayGoElsewhere, onTurn, pushPage, type Stop } from '../kit/pages.ts';
import { isStorageFull } from '../core/store/try-store.ts';
import { raceAbort } from '../sync/engine/pause.ts';
import {
  dataModules,
  registerDataModule,
  type DataModule,
  type ModuleName,
} from '../sync/modules.ts';
import type { Tile } from './tiles.ts';

export interface Module extends DataModule {
  readonly tile: Tile;
  /** Says on its tile in a few words how much is there for the user, now and after every change, until the signal ends. */
  readonly summary?: (say: (words: string) => void, signal: AbortSignal) => Promise<void>;
  /** What a tap on the tile does. */
  readonly open: () => unknown;
  /** For a module whose records open from anywhere. */
  readonly records?: Records;
}

/** A record is named by its id or by the placeholder under which a phone created it. */
interface Records {
  /** Where it is stored. */
  readonly key: (id: string) => string;
  /** The server's names for such a record, in messages and notifications. */
  readonly sentAs: readonly string[];
  /** Gets it from the server when the device lacks it; false when there is none. */
  readonly find: (id: string, signal: AbortSignal) => Promise<boolean>;
  /** Who else opens one where another record leads to it: those who don't see the module may still make some. */
  readonly alsoOpenedBy?: (session: Session) => boolean;
  /** Reads it anew. */
  readonly renew: (id: string, signal: AbortSignal, isAskedFor: boolean) => Promise<unknown>;
  readonly page: (id: string) => Stop;
  /** The pages that Back leads through to the main menu: the module's own first. */
  readonly below: readonly [Stop, ...Stop[]];
  /** Says that there is none. */
  readonly missing: string;
}

const registered = new Map<ModuleName, Module>();

export function registerModule(said: Omit<Module, 'name' | 'allowed'>): void {
  const { name, allowed } = said.tile;
  const module = { ...said, name, allowed };
  registered.set(name, module);
  registerDataModule(module);
}

/** In the order of the menu. */
export function modules(): readonly Module[] {
  return dataModules().flatMap(({ name }) => registered.get(name) ?? []);
}

export function moduleNamed(name: ModuleName): Module | undefined {
  return registered.get(name);
}

/** The module of a record that the server names so; undefined for what no module has. */
export function moduleOf(kind: string): ModuleName | undefined {
  return [...registered.values()].find(({ records }) => records?.sentAs.includes(kind))?.name;
}

/** Whether the user can open records of the module; one that isn't built yet has none. */
export function isOpenable(name: ModuleName): boolean {
  const module = registered.get(name);
  return module?.records !== undefined && module.allowed(getPMO());
}

/** The same where another record leads to one, and Back leads there again. */
export function isOpenableFromHere(name: ModuleName): boolean {
  return isOpenable(name) || registered.get(name)?.records?.alsoOpenedBy?.(getPMO()) === true;
}

let latest = new AbortController();

/** What came of it: there is no such record, or it can't be had at the moment. */
export type Opened = 'opened' | 'missing' | 'not now';

/**
 * Opens a record from wherever the user is. Back leads from there through the pages of its module, or
 * with `backHere` to the page that they are on now. They stay there until the record is found, and are
 * told why it doesn't open; when they go elsewhere meanwhile, or open another one, that holds.
 */
export async function open(
  name: ModuleName,
  id: string,
  { backHere = false }: { readonly backHere?: boolean } = {},
): Promise<Opened> {
  const records = registered.get(name)?.records;
  const isAllowed = backHere ? isOpenableFromHere(name) : isOpenable(name);
  if (!records || !isAllowed) return 'not now';
  latest.abort();
  const search = (latest = new AbortController());
  onTurn(() => search.abort(), search.signal);
  const signal = AbortSignal.any([search.signal, stay()]);
  try {
    const finding = raceAbort(records.find(id, signal), signal);
    if (!(await sayWhile('Getting it from the server', finding))) {
      await nalert(records.missing);
      return 'missing';
    }
  } catch (error) {
    if (error instanceof RequestFailure || isStorageFull(error)) await tellFailure(error);
    else throw error;
    return 'not now';
  } finally {
    search.abort();
  }
  if (backHere) await pushPage(records.page(id));
  else if (await mayGoElsewhere()) await jumpTo('pageMenu', ...records.below, records.page(id));
  else return 'not now';
  return 'opened';
}

/**
 * The registry of modules. Each module registers when the client starts, with its tile, its data and how its
 * records open. The rest of the client knows nothing else of it.
 */
import { RequestFailure } from '../core/requests/failure.ts';
import { getPMO, type Session } from '../core/session/session.ts';
import { stay } from '../core/session/stay.ts';
import { nalert } from '../kit/dialogs.ts';
import { tellFailure } from '../kit/failures.ts';
import { sayWhile } from '../kit/news.ts';
import { jumpTo, mayGoElsewhere, pushPage, type Stop } from '../kit/pages.ts';
import { whileUserWaits } from '../kit/turns.ts';
import { isStorageFull } from '../core/store/try-store.ts';
import { raceAbort } from '../core/race-abort.ts';
import {
  dataModules,
  registerDataModule,
  type DataModule,
  type ModuleName,
} from '../sync/modules.ts';
import type { Tile } from './tiles.ts';

export interface Module extends DataModule {
  readonly tile: Tile;
  /** Keeps a few words on the tile up to date until the signal ends: how much there is for the user. */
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
  /** Reads it from the server if the device lacks it. Answers the id that it has here; undefined if there is none. */
  readonly find: (id: string, signal: AbortSignal) => Promise<string | undefined>;
  /** Who may open a link to such a record without seeing the module: users who may only create some. */
  readonly alsoOpenedBy?: (session: Session) => boolean;
  readonly page: (id: string) => Stop;
  /** The pages between the main menu and the record, through which Back leads. */
  readonly below: readonly [Stop, ...Stop[]];
  /** The message if there is no such record. */
  readonly missing: string;
}

const registered = new Map<ModuleName, Module>();

export function registerModule(definition: Omit<Module, 'name' | 'allowed'>): void {
  const { name, allowed } = definition.tile;
  const module = { ...definition, name, allowed };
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

/** The module of a record by the server's name for its kind; undefined if no module has such records. */
export function moduleOf(kind: string): ModuleName | undefined {
  return [...registered.values()].find(({ records }) => records?.sentAs.includes(kind))?.name;
}

/** Whether the module has records that the user may open. */
export function isOpenable(name: ModuleName): boolean {
  const module = registered.get(name);
  return module?.records !== undefined && module.allowed(getPMO());
}

/** The same for a link from the page that the user is on, to which Back returns. */
export function isOpenableFromHere(name: ModuleName): boolean {
  return isOpenable(name) || registered.get(name)?.records?.alsoOpenedBy?.(getPMO()) === true;
}

/** 'missing': there is no such record. 'not now': it can't be read at the moment, or not by this user. */
export type Opened = 'opened' | 'missing' | 'not now';

/**
 * Opens a record from any page. Back then leads through the pages of its module or, with `backHere`, to the
 * present page. The user stays where they are until the record is found, and is told if it can't be opened.
 * If they turn to something else meanwhile, the search is aborted.
 */
export async function open(
  name: ModuleName,
  id: string,
  { backHere = false }: { readonly backHere?: boolean } = {},
): Promise<Opened> {
  const records = registered.get(name)?.records;
  const isAllowed = backHere ? isOpenableFromHere(name) : isOpenable(name);
  if (!records || !isAllowed) return 'not now';
  const here = stay();
  let found: string | undefined;
  try {
    const finding = whileUserWaits((turned) => {
      const signal = AbortSignal.any([turned, here]);
      return raceAbort(records.find(id, signal), signal);
    });
    found = await sayWhile('Getting it from the server', finding);
    if (found === undefined) {
      await nalert(records.missing);
      return 'missing';
    }
  } catch (error) {
    if (error instanceof RequestFailure || isStorageFull(error)) await tellFailure(error);
    else throw error;
    return 'not now';
  }
  if (backHere) await pushPage(records.page(found));
  else if (await mayGoElsewhere()) await jumpTo('pageMenu', ...records.below, records.page(found));
  else return 'not now';
  return 'opened';
}

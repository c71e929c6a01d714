/**
 * What brings data to the device. Loads, refresh and counters know no module by themselves: they ask
 * here who is there. A whole module is registered in `records/modules.ts`.
 */
import type { Bucket } from '../core/queue/write.ts';
import type { Session } from '../core/session/session.ts';
import type { Run } from './engine/run.ts';
import { ALL_LOADERS, loaderNames, type LoaderName } from './engine/load-order.ts';
import { LISTS_WITH_IDS, type ListWithIds } from './on-demand/lists.ts';

/** In the order of the menu. Under the name of each its unsent changes count. */
export const ORDER = [
  'workorders',
  'pms',
  'incidents',
  'inspections',
  'impairments',
  'tenantcommunication',
  'tenantcenter',
  'timecards',
] as const satisfies readonly Bucket[];

export type ModuleName = (typeof ORDER)[number];
export type Loader = (run: Run) => Promise<unknown>;
/** The ids of the records of a list that are on the device. */
type Ids = () => Promise<readonly string[]>;

type FilesOf = (session: Session) => AsyncIterable<readonly unknown[] | undefined>;

export interface DataSource {
  /** Whether it is for this user; for everybody where nothing is said. */
  readonly allowed?: (session: Session) => boolean;
  /** What it does of a load. */
  readonly loaders: Readonly<Partial<Record<LoaderName, Loader>>>;
  /** Renews its lists of the user's own work, each where that is due. */
  readonly renewOwn?: () => Promise<unknown>;
  /** Its lists that the server is asked about. */
  readonly lists?: Readonly<Partial<Record<ListWithIds | 'buildings', Ids>>>;
  /**
   * The files that the user's own work on the device names, in parts, so that nobody waits for them;
   * undefined for a list that was never loaded.
   */
  readonly files?: FilesOf;
  /** Those that its other records name: they come later, and make way where there is no room. */
  readonly otherFiles?: FilesOf;
}

export interface DataModule extends DataSource {
  readonly name: ModuleName;
  /** Whether the user may see it. */
  readonly allowed: (session: Session) => boolean;
  /** What a refresh brings that the user has asked for. */
  readonly refresh: Refresh;
  /** Where a record of it is stored, for a module whose records open from anywhere. */
  readonly records?: { readonly key: (id: string) => string };
}

export interface Refresh {
  /** Said meanwhile. */
  readonly text: string;
  readonly loaders: readonly LoaderName[];
}

/** Where two have the same, the later one counts. */
let sources: readonly DataSource[] = [];
const modules = new Map<ModuleName, DataModule>();

export function registerData(source: DataSource): void {
  sources = [source, ...sources];
}

export function registerDataModule(module: DataModule): void {
  registerData(module);
  modules.set(module.name, module);
}

/** At the start: fails where a module, a loader or a list has its place, and nobody has registered it. */
export function checkRegistered(): void {
  const lacking = [
    ...ORDER.filter((name) => !modules.has(name)),
    ...ALL_LOADERS.filter((name) => !sources.some(({ loaders }) => loaders[name])),
    ...(['buildings', ...LISTS_WITH_IDS] as const)
      .filter((name) => !sources.some(({ lists }) => lists?.[name]))
      .map((name) => `the list ${name}`),
  ];
  if (lacking.length > 0) throw new Error(`Nobody has registered ${lacking.join(', ')}.`);
}

/** In the order of the menu. */
export function dataModules(): readonly DataModule[] {
  return ORDER.flatMap((name) => modules.get(name) ?? []);
}

/** The loaders of a run by name; one that nobody has registered is passed over. */
export function loadersFor(
  run: Pick<Run, 'kind' | 'session'>,
  hasHad: (name: LoaderName) => boolean = () => true,
): [name: LoaderName, load: Loader][] {
  return loaderNames(run, hasHad).flatMap((name) => {
    const load = sources.find(({ loaders }) => loaders[name])?.loaders[name];
    return load ? [[name, load]] : [];
  });
}

/** What renews the lists of the user's own work, whatever its kind. */
export function ownLists(session: Session): readonly (() => Promise<unknown>)[] {
  return sources
    .toReversed()
    .flatMap(({ renewOwn, allowed }) => ((allowed?.(session) ?? true) && renewOwn) || []);
}

/** The files that all that is kept for the user names, in the same way; those of their own work first. */
export async function* filesOf(session: Session): AsyncGenerator<readonly unknown[] | undefined> {
  const allowed = sources.toReversed().filter((source) => source.allowed?.(session) ?? true);
  for (const { files } of allowed) if (files) yield* files(session);
  for (const { otherFiles } of allowed) if (otherFiles) yield* otherFiles(session);
}

export async function idsOf(list: ListWithIds | 'buildings'): Promise<readonly string[]> {
  const source = sources.find(({ lists }) => lists?.[list]);
  return (await source?.lists?.[list]?.()) ?? [];
}

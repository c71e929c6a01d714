/**
 * The registry of modules and other data sources. Loads, refresh and counters find them here, since they must
 * not import any module. `records/modules.ts` registers a whole module.
 */
import type { Bucket } from '../core/queue/write.ts';
import type { Session } from '../core/session/session.ts';
import type { Run } from './engine/run.ts';
import { ALL_LOADERS, loaderNames, type LoaderName } from './engine/load-order.ts';
import { LISTS_WITH_IDS, type ListWithIds } from './on-demand/lists.ts';

/** In the order of the menu. The names are also those under which unsent changes are counted. */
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
/** Returns the ids of a list's records that are stored on the device. */
type Ids = () => Promise<readonly string[]>;

type FilesOf = (session: Session) => AsyncIterable<readonly unknown[] | undefined>;

export interface DataSource {
  /** Whether the user may have these data; everybody may by default. */
  readonly allowed?: (session: Session) => boolean;
  /** The loaders that it implements. */
  readonly loaders: Readonly<Partial<Record<LoaderName, Loader>>>;
  /** Reads its lists of the user's own work again, where they are due. */
  readonly renewOwn?: () => Promise<unknown>;
  /** Its lists whose changes the server counts. */
  readonly lists?: Readonly<Partial<Record<ListWithIds | 'buildings', Ids>>>;
  /**
   * The files of the user's own work, in parts, so that reading them doesn't block the page. Undefined stands
   * for a list that was never loaded.
   */
  readonly files?: FilesOf;
  /** The files of its other records: they are fetched later, and evicted first. */
  readonly otherFiles?: FilesOf;
}

export interface DataModule extends DataSource {
  readonly name: ModuleName;
  /** Whether the user may open the module. */
  readonly allowed: (session: Session) => boolean;
  /** What a refresh loads when the user asks for one. */
  readonly refresh: Refresh;
  /** The store key of a record, for modules whose records can be opened from anywhere. */
  readonly records?: { readonly key: (id: string) => string };
}

export interface Refresh {
  /** Shown while it loads. */
  readonly text: string;
  readonly loaders: readonly LoaderName[];
}

/** The last registered comes first: it overrides earlier ones with the same loader or list. */
let sources: readonly DataSource[] = [];
const modules = new Map<ModuleName, DataModule>();

export function registerData(source: DataSource): void {
  sources = [source, ...sources];
}

export function registerDataModule(module: DataModule): void {
  registerData(module);
  modules.set(module.name, module);
}

/** Called at the start. Throws if a module, loader or list of the fixed orders wasn't registered. */
export function checkRegistered(): void {
  const missing = [
    ...ORDER.filter((name) => !modules.has(name)),
    ...ALL_LOADERS.filter((name) => !sources.some(({ loaders }) => loaders[name])),
    ...(['buildings', ...LISTS_WITH_IDS] as const)
      .filter((name) => !sources.some(({ lists }) => lists?.[name]))
      .map((name) => `the list ${name}`),
  ];
  if (missing.length > 0) throw new Error(`Nobody has registered ${missing.join(', ')}.`);
}

/** In the order of the menu. */
export function dataModules(): readonly DataModule[] {
  return ORDER.flatMap((name) => modules.get(name) ?? []);
}

/** The loaders of a run with their names, without those that aren't registered. */
export function loadersFor(
  run: Pick<Run, 'kind' | 'session'>,
  wasLoaded: (name: LoaderName) => boolean = () => true,
): [name: LoaderName, load: Loader][] {
  return loaderNames(run, wasLoaded).flatMap((name) => {
    const load = sources.find(({ loaders }) => loaders[name])?.loaders[name];
    return load ? [[name, load]] : [];
  });
}

/** Functions that read the lists of the user's own work again, of all modules. */
export function ownLists(session: Session): readonly (() => Promise<unknown>)[] {
  return sources
    .toReversed()
    .flatMap(({ renewOwn, allowed }) => ((allowed?.(session) ?? true) && renewOwn) || []);
}

/** All files of the records on the device, in parts as above; those of the user's own work come first. */
export async function* filesOf(session: Session): AsyncGenerator<readonly unknown[] | undefined> {
  const allowed = sources.toReversed().filter((source) => source.allowed?.(session) ?? true);
  for (const { files } of allowed) if (files) yield* files(session);
  for (const { otherFiles } of allowed) if (otherFiles) yield* otherFiles(session);
}

export async function idsOf(list: ListWithIds | 'buildings'): Promise<readonly string[]> {
  const source = sources.find(({ lists }) => lists?.[list]);
  return (await source?.lists?.[list]?.()) ?? [];
}

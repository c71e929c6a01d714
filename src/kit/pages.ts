/**
 * The pages and the way back. One page is on screen at a time, and it is always the one that the
 * client is on: a change happens in one step once the new page is there, or not at all.
 */
import { fragment } from './markup.ts';

export type PageId = `page${string}`;

/** One stay on a page. */
export interface Visit {
  /** Whether the user came here by going back. */
  readonly backwards: boolean;
  /** Ends with the visit, and with it whatever the page started. */
  readonly signal: AbortSignal;
}

type LoadedHooks<Id extends PageId> = {
  readonly [Name in `${Id}Loaded`]?: (page: HTMLElement) => void;
};
type ShownHooks<Id extends PageId> = {
  readonly [Name in `${Id}Shown`]?: (visit: Visit) => void | Promise<void>;
};
type HookName = `${PageId}Loaded` | `${PageId}Shown`;

/** What a page's module exports: its markup and, under exactly these names, the hooks it has. */
export type PageModule<Id extends PageId, Exports = unknown> = {
  readonly markup: string;
} & LoadedHooks<Id> &
  ShownHooks<Id> & {
    readonly [Misnamed in Exclude<keyof Exports & HookName, `${Id}Loaded` | `${Id}Shown`>]: never;
  };

interface Registered {
  load: () => Promise<PageModule<PageId>>;
  element?: HTMLElement;
  shown?: ((visit: Visit) => void | Promise<void>) | undefined;
}

const registry = new Map<PageId, Registered>();
let current: PageId | undefined;
let below: PageId[] = [];
let leave = new AbortController();
let latest = 0;

/** Makes pages known; each is fetched when it is first shown. */
export function registerPages<Modules extends Record<PageId, object>>(pages: {
  readonly [Id in keyof Modules & PageId]: () => Promise<Modules[Id] & PageModule<Id, Modules[Id]>>;
}): void {
  for (const [id, load] of Object.entries(pages) as [PageId, Registered['load']][]) {
    registry.set(id, { load });
  }
}

/** The page on screen. */
export function currentPage(): PageId | undefined {
  return current;
}

/** The pages that Back leads to, the nearest last. */
export function pagesBelow(): readonly PageId[] {
  return below;
}

/**
 * Moves on to a page. Answers whether it was reached: a later move made meanwhile wins.
 * Backwards leads back to the page where the user left it, dropping what lay above.
 */
export function transition(to: PageId, options: { backwards?: boolean } = {}): Promise<boolean> {
  if (to === current) return Promise.resolve(true);
  const { backwards = false } = options;
  return move(to, backwards, () => {
    if (!backwards) return current ? [...below, current] : [];
    const place = below.lastIndexOf(to);
    return below.slice(0, place < 0 ? -1 : place);
  });
}

/** Sets the whole way back at once and shows its last page, in a new visit even when it is on screen. */
export function jumpTo(...way: [...PageId[], PageId]): Promise<boolean> {
  return move(way.at(-1)!, false, () => way.slice(0, -1));
}

/** Shows a page from which Back leads nowhere. */
export function resetTo(page: PageId): Promise<boolean> {
  return jumpTo(page);
}

/** One page back; false when there is none or the page holds Back. */
export async function goBackOne(): Promise<boolean> {
  const to = below.at(-1);
  return to !== undefined && transition(to, { backwards: true });
}

async function move(to: PageId, backwards: boolean, way: () => PageId[]): Promise<boolean> {
  const mine = ++latest;
  const page = await prepare(to);
  if (mine !== latest) return false;

  leave.abort();
  leave = new AbortController();
  below = way();
  if (current) registry.get(current)!.element!.hidden = true;
  current = to;
  page.element.hidden = false;
  await page.shown?.({ backwards, signal: leave.signal });
  return true;
}

async function prepare(id: PageId): Promise<Registered & { element: HTMLElement }> {
  const page = registry.get(id);
  if (!page) throw new Error(`No page is registered as ${id}.`);
  const module = await page.load();
  if (!page.element) {
    const element = document.createElement('section');
    element.id = id;
    element.className = 'page';
    element.hidden = true;
    element.append(fragment(module.markup));
    document.body.append(element);
    module[`${id}Loaded`]?.(element);
    page.shown = module[`${id}Shown`];
    page.element = element;
  }
  return page as Registered & { element: HTMLElement };
}

/**
 * The pages and the way back. One page is on screen at a time, and it is always the one that the
 * client is on: a change happens in one step once the new page is there, or not at all. Forward,
 * Back, the tabs, the phone's own Back and the jumps to a record all walk the same way.
 */
import { Listeners } from '../core/listeners.ts';
import { exec } from '../device/bridge.ts';
import { bindEvent } from './controls/binding.ts';
import { pageRoom } from './frame.ts';
import { fragment } from './markup.ts';
import { say } from './news.ts';
import { offerBack, onPhoneBack } from './phone-back.ts';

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

interface OpenPage {
  readonly element: HTMLElement;
  readonly shown: ((visit: Visit) => void | Promise<void>) | undefined;
  /** Where the user left it, and by which control. */
  scrolled: number;
  leftBy: HTMLElement | null;
}

type Question = () => boolean | Promise<boolean>;

const known = new Map<PageId, () => Promise<PageModule<PageId>>>();
const open = new Map<PageId, OpenPage>();
const moves = new Listeners<PageId>();

let current: PageId | undefined;
let below: readonly PageId[] = [];
let leaving = new AbortController();
let questions: readonly Question[] = [];
let asking = false;
let latestMove = 0;

/** Makes pages known; each is fetched when it is first shown. */
export function registerPages<Modules extends Record<PageId, object>>(pages: {
  readonly [Id in keyof Modules & PageId]: () => Promise<Modules[Id] & PageModule<Id, Modules[Id]>>;
}): void {
  for (const [id, load] of Object.entries(pages)) {
    known.set(id as PageId, load as () => Promise<PageModule<PageId>>);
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

/** Told of each page as it comes on screen, before the page itself. */
export function onTransition(listener: (page: PageId) => void, signal?: AbortSignal): void {
  moves.add(listener, signal);
}

/**
 * Shows a page. Backwards returns to where it lies on the way back and drops what lay above it.
 * Answers whether the page is on screen: when the user moves elsewhere meanwhile, that holds.
 */
export function transition(
  to: PageId,
  { backwards = false }: { backwards?: boolean } = {},
): Promise<boolean> {
  if (to === current) {
    latestMove += 1;
    return Promise.resolve(true);
  }
  return move(to, backwards, () => {
    if (!backwards) return current ? [...below, current] : [];
    const place = below.lastIndexOf(to);
    return below.slice(0, place < 0 ? -1 : place);
  });
}

/** Sets the whole way at once and shows its last page, anew even when that is on screen. */
export function jumpTo(...way: readonly [...PageId[], PageId]): Promise<boolean> {
  return move(way.at(-1) as PageId, false, () => way.slice(0, -1));
}

/** Shows a page from which Back leads to no other: after log-in, after log-out, on the first tab. */
export function resetTo(page: PageId): Promise<boolean> {
  return jumpTo(page);
}

/**
 * What every Back does: it closes an open dialog, else asks the page, else goes back one page.
 * False when nothing was there to go back to.
 */
export async function goBackOne(): Promise<boolean> {
  const dialog = document.querySelector<HTMLDialogElement>('dialog:modal');
  if (dialog) {
    // The device closes its own dialogs.
    if (!(await exec('Dialogs', 'dismiss', []))) dialog.close();
    return true;
  }
  if (asking) return true;
  if (questions.length > 0 && !(await mayLeave())) return true;
  const to = below.at(-1);
  if (!to) return false;
  return transition(to, { backwards: true });
}

/**
 * Lets a page hold Back, the phone's too, until its question is answered: with false the user stays.
 * Of several the latest is asked first.
 */
export function holdBack(question: Question, signal: AbortSignal): void {
  questions = [question, ...questions];
  offerSteps();
  signal.addEventListener('abort', () => {
    questions = questions.filter((other) => other !== question);
    offerSteps();
  });
}

async function mayLeave(): Promise<boolean> {
  const { signal } = leaving;
  asking = true;
  try {
    for (const question of questions) {
      if (!(await question())) return false;
    }
    return !signal.aborted;
  } finally {
    asking = false;
  }
}

/** A page that holds Back is asked even when no page lies below it. */
function offerSteps(): void {
  offerBack(Math.max(below.length, Math.min(questions.length, 1)));
}

/** Changes everything in one step, at once where the page was open before. */
async function move(
  to: PageId,
  backwards: boolean,
  way: () => readonly PageId[],
): Promise<boolean> {
  latestMove += 1;
  const thisMove = latestMove;
  const page = open.get(to) ?? (await build(to));
  if (thisMove !== latestMove) return false;

  below = way();
  leaving.abort();
  leaving = new AbortController();
  if (current) leave(open.get(current)!);
  current = to;
  enter(page, backwards);
  offerSteps();
  moves.tell(to);
  void begin(page, { backwards, signal: leaving.signal });
  return true;
}

async function build(id: PageId): Promise<OpenPage> {
  const load = known.get(id);
  if (!load) throw new Error(`No page is registered as ${id}.`);
  const module = await load().catch((error: unknown) => {
    say('This page could not be fetched. Please try again once you are online.');
    throw error;
  });
  // Asked for twice at the same time, it is built once.
  const built = open.get(id);
  if (built) return built;

  const element = document.createElement('section');
  element.id = id;
  element.className = 'page';
  element.hidden = true;
  element.append(fragment(module.markup));
  pageRoom.append(element);
  // Where reading starts when the page comes on screen.
  element.querySelector('h1')?.setAttribute('tabindex', '-1');
  for (const button of element.querySelectorAll<HTMLElement>('.back')) {
    bindEvent(button, 'click', goBackOne);
  }
  const page: OpenPage = { element, shown: module[`${id}Shown`], scrolled: 0, leftBy: null };
  try {
    module[`${id}Loaded`]?.(element);
  } catch (error) {
    element.remove();
    throw error;
  }
  open.set(id, page);
  return page;
}

function leave(page: OpenPage): void {
  page.scrolled = page.element.scrollTop;
  page.leftBy = document.activeElement?.closest<HTMLElement>('button, a') ?? null;
  page.element.hidden = true;
}

function enter(page: OpenPage, backwards: boolean): void {
  const { element } = page;
  element.dataset.came = backwards ? 'back' : 'on';
  element.hidden = false;
  element.scrollTop = backwards ? page.scrolled : 0;
  const isBack = backwards && element.contains(page.leftBy);
  const start = isBack ? page.leftBy : element.querySelector('h1');
  start?.focus({ preventScroll: true });
}

/** Nobody waits for the page's own work: a fault in it reaches the error log, the page stays. */
async function begin(page: OpenPage, visit: Visit): Promise<void> {
  await page.shown?.(visit);
}

onPhoneBack(() => void goBackOne());

/**
 * The pages and the way back. One page is on screen at a time, and it is always the one that the
 * client is on: a change happens in one step once the new page is there, or not at all. Forward,
 * Back, the tabs, the phone's own Back and the jumps to a record all walk the same way.
 *
 * Each stop on the way is a page of its own, with what it was opened with: order A, its equipment,
 * order B and twice Back lead to order A as it was left. Once it lies on the way no more, nothing
 * is left of it. A page's module says what the page is opened with, and what it answers when asked:
 *
 *     declare module '../../kit/pages.ts' {
 *       interface Pages {
 *         pageWOEdit: { readonly id: string };
 *       }
 *     }
 *     await transition('pageWOEdit', { id });
 */
import { Listeners } from '../core/listeners.ts';
import { exec } from '../device/bridge.ts';
import { bindEvent } from './controls/binding.ts';
import { pageRoom } from './frame.ts';
import { fragment } from './markup.ts';
import { say } from './news.ts';
import { offerBack, onPhoneBack } from './phone-back.ts';

/** What each page is opened with, as plain data; `void` for nothing. */
export interface Pages {}
/** What those pages answer that can be asked. */
export interface Answers {}

export type PageId = keyof Pages;
type Answer<Id extends PageId> = Id extends keyof Answers ? Answers[Id] : never;
type Arguments<Id extends PageId> = Pages[Id] extends void ? [] : [args: Pages[Id]];

/** A page on the way back, from the step there until Back, a tab or a jump drops it. */
export interface Place<Id extends PageId = PageId> {
  /** Its ids are found with `getDOM` while it is on screen: before anything is awaited. */
  readonly page: HTMLElement;
  readonly args: Pages[Id];
  /** Ends when the page is dropped. */
  readonly signal: AbortSignal;
  /** Goes back to who has asked, with what the user has entered here. */
  readonly answer: (answer: Answer<Id>) => Promise<boolean>;
}

/** One stay on a page. */
export interface Visit<Id extends PageId = PageId> extends Place<Id> {
  /** Whether the user came here by going back. */
  readonly backwards: boolean;
  /** Ends when another page comes on screen. */
  readonly signal: AbortSignal;
}

/** What a page's module exports: its markup and, under exactly these names, the hooks it has. */
export type PageModule<Id extends PageId, Exports = unknown> = {
  readonly markup: string;
} & {
  /** Builds what stays the same as long as the page lies on the way. */
  readonly [Name in `${Id}Loaded`]?: (place: Place<Id>) => void;
} & {
  readonly [Name in `${Id}Shown`]?: (visit: Visit<Id>) => void | Promise<void>;
} & {
  readonly [
    Misnamed in Exclude<
      keyof Exports & `page${string}${'Loaded' | 'Shown'}`,
      `${Id}Loaded` | `${Id}Shown`
    >
  ]: never;
};

/** A page by its id, with its arguments where it takes any. */
export type Stop = {
  [Id in PageId]: Pages[Id] extends void ? Id : readonly [Id, Pages[Id]];
}[PageId];

interface OnTheWay {
  readonly id: PageId;
  readonly args: unknown;
  /** Told what the user has entered there, or nothing, once they have left. */
  readonly answered?: (answer: unknown) => void;
  answer?: unknown;
  /** There once the page has been on screen. */
  built?: Built;
}

interface Built {
  readonly place: Omit<Place, 'answer'>;
  readonly shown: ((visit: Visit) => void | Promise<void>) | undefined;
  readonly drop: () => void;
  /** Where the user left it, and by which control. */
  scrolled: number;
  leftBy: HTMLElement | null;
}

type AnyModule = { readonly markup: string } & Readonly<
  Record<string, ((place: object) => void | Promise<void>) | string | undefined>
>;
type Question = () => boolean | Promise<boolean>;

const known = new Map<PageId, () => Promise<AnyModule>>();
const fetched = new Map<PageId, AnyModule>();
const moves = new Listeners<PageId>();

/** The page on screen is the last one. */
let way: readonly OnTheWay[] = [];
let visit = new AbortController();
let questions: readonly Question[] = [];
let questionsElsewhere: readonly Question[] = [];
let asking = false;
let latestMove = 0;

/** Makes pages known; each is fetched when it is first shown. */
export function registerPages<Modules extends Partial<Record<PageId, object>>>(pages: {
  readonly [Id in keyof Modules & PageId]: () => Promise<Modules[Id] & PageModule<Id, Modules[Id]>>;
}): void {
  for (const [id, load] of Object.entries(pages)) {
    known.set(id as PageId, load as () => Promise<AnyModule>);
  }
}

/** The page on screen. */
export function currentPage(): PageId | undefined {
  return way.at(-1)?.id;
}

/** The pages that Back leads to, the nearest last. */
export function pagesBelow(): readonly PageId[] {
  return way.slice(0, -1).map(({ id }) => id);
}

/** Told of each page as it comes on screen, before the page itself. */
export function onTransition(listener: (page: PageId) => void, signal?: AbortSignal): void {
  moves.add(listener, signal);
}

/**
 * Shows a page, from which Back leads to the one on screen now. Answers whether it is there: when
 * the user moves elsewhere meanwhile, that holds.
 */
export function transition<Id extends PageId>(id: Id, ...[args]: Arguments<Id>): Promise<boolean> {
  return stepTo([id, args] as unknown as Stop);
}

/** The same for a page that was chosen elsewhere. */
export function stepTo(stop: Stop): Promise<boolean> {
  const next = toPlace(stop);
  const current = way.at(-1);
  if (!current || !isSame(current, next)) return move([...way, next]);
  latestMove += 1;
  return Promise.resolve(true);
}

/** The same in the place of the page on screen, which is dropped. */
export function turnTo<Id extends PageId>(id: Id, ...[args]: Arguments<Id>): Promise<boolean> {
  return move([...way.slice(0, -1), { id, args }]);
}

/** Shows a page and answers with what the user enters there; undefined when they leave it without. */
export function ask<Id extends PageId & keyof Answers>(
  id: Id,
  ...[args]: Arguments<Id>
): Promise<Answers[Id] | undefined> {
  return new Promise((resolve, reject) => {
    const answered = resolve as (answer: unknown) => void;
    move([...way, { id, args, answered }]).then((isThere) => {
      if (!isThere) resolve(undefined);
    }, reject);
  });
}

/** Goes back to a page and drops what lay above it; false when it doesn't lie on the way. */
export async function backTo(id: PageId): Promise<boolean> {
  const place = way.findLastIndex((stop) => stop.id === id);
  return place >= 0 && move(way.slice(0, place + 1), true);
}

/** Goes back several pages at once, when what was done on them is over. */
export async function goBackBy(steps: number): Promise<boolean> {
  return move(way.slice(0, Math.max(1, way.length - steps)), true);
}

/** Sets the whole way at once and shows its last page, anew even when that is on screen. */
export function jumpTo(...stops: readonly [...Stop[], Stop]): Promise<boolean> {
  const next = stops.map(toPlace);
  const below = next.slice(0, -1).map((stop) => way.find((one) => isSame(one, stop)) ?? stop);
  return move([...below, next.at(-1)!]);
}

/** Shows a page from which Back leads to no other: after log-in and after log-out. */
export function resetTo(stop: Stop): Promise<boolean> {
  return jumpTo(stop);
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
  if (questions.length > 0 && !(await mayLeave(questions))) return true;
  return way.length > 1 && move(way.slice(0, -1), true);
}

/**
 * Lets a page hold Back, the phone's too, until its question is answered: with false the user stays.
 * Of several the latest is asked first.
 */
export function holdBack(question: Question, signal: AbortSignal): void {
  if (signal.aborted) return;
  questions = [question, ...questions];
  offerSteps();
  signal.addEventListener('abort', () => {
    questions = questions.filter((other) => other !== question);
    offerSteps();
  });
}

/** The same for the ways that lead elsewhere, such as the tabs; pages that lie above are held, too. */
export function holdElsewhere(question: Question, signal: AbortSignal): void {
  if (signal.aborted) return;
  questionsElsewhere = [question, ...questionsElsewhere];
  signal.addEventListener('abort', () => {
    questionsElsewhere = questionsElsewhere.filter((other) => other !== question);
  });
}

/** To be asked by whoever leads the user elsewhere than back; with false they stay. */
export async function mayGoElsewhere(): Promise<boolean> {
  return !asking && mayLeave(questionsElsewhere);
}

async function mayLeave(all: readonly Question[]): Promise<boolean> {
  const { signal } = visit;
  asking = true;
  try {
    for (const question of all) {
      if (!(await question())) return false;
    }
    return !signal.aborted;
  } finally {
    asking = false;
  }
}

/** A page that holds Back is asked even when no page lies below it. */
function offerSteps(): void {
  offerBack(Math.max(way.length - 1, Math.min(questions.length, 1)));
}

function toPlace(stop: Stop): OnTheWay {
  const [id, args] = typeof stop === 'string' ? [stop, undefined] : stop;
  return { id, args };
}

function isSame(one: OnTheWay, other: OnTheWay): boolean {
  return one.id === other.id && JSON.stringify(one.args) === JSON.stringify(other.args);
}

/** Changes everything in one step, at once where the page's module is there already. */
async function move(next: readonly OnTheWay[], backwards = false): Promise<boolean> {
  latestMove += 1;
  const thisMove = latestMove;
  const to = next.at(-1)!;
  const module = fetched.get(to.id) ?? (await fetchModule(to.id));
  if (thisMove !== latestMove) return false;

  const from = way.at(-1)?.built;
  // Two pages of a kind have the same ids: only the one on screen is in the document.
  if (from) takeAway(from);
  try {
    to.built ??= build(to, module);
  } catch (error) {
    if (from) putBack(from, true);
    throw error;
  }
  const dropped = way.filter((stop) => !next.includes(stop));
  way = next;
  visit.abort();
  visit = new AbortController();
  putBack(to.built, backwards);
  offerSteps();
  moves.tell(to.id);
  void show(to, to.built, backwards);
  for (const { built, answered, answer } of dropped) {
    built?.drop();
    answered?.(answer);
  }
  return true;
}

async function fetchModule(id: PageId): Promise<AnyModule> {
  const load = known.get(id);
  if (!load) throw new Error(`No page is registered as ${id}.`);
  const module = await load().catch((error: unknown) => {
    say('This page could not be fetched. Please try again once you are online.');
    throw error;
  });
  fetched.set(id, module);
  return module;
}

function build(stop: OnTheWay, module: AnyModule): Built {
  const { id, args } = stop;
  const page = document.createElement('section');
  page.id = id;
  page.className = 'page';
  page.append(fragment(module.markup));
  pageRoom.append(page);
  // Where reading starts when the page comes on screen.
  page.querySelector('h1')?.setAttribute('tabindex', '-1');
  for (const button of page.querySelectorAll<HTMLElement>('.back')) {
    bindEvent(button, 'click', goBackOne);
  }
  const over = new AbortController();
  const place = { page, args: args as Pages[PageId], signal: over.signal };
  try {
    void hook(module, `${id}Loaded`)?.({ ...place, answer: answerOf(stop) });
  } catch (error) {
    page.remove();
    throw error;
  }
  return {
    place,
    shown: hook(module, `${id}Shown`),
    drop: () => over.abort(),
    scrolled: 0,
    leftBy: null,
  };
}

function hook(module: AnyModule, name: string) {
  return module[name] as ((place: object) => void | Promise<void>) | undefined;
}

function answerOf(stop: OnTheWay) {
  return async (answer: unknown): Promise<boolean> => {
    stop.answer = answer;
    // Who has asked hears of it once this page is gone.
    return way.at(-1) === stop && move(way.slice(0, -1), true);
  };
}

function takeAway(left: Built): void {
  const { page } = left.place;
  left.scrolled = page.scrollTop;
  left.leftBy = document.activeElement?.closest<HTMLElement>('button, a') ?? null;
  page.remove();
}

function putBack({ place: { page }, scrolled, leftBy }: Built, backwards: boolean): void {
  page.dataset.came = backwards ? 'back' : 'on';
  pageRoom.append(page);
  page.scrollTop = backwards ? scrolled : 0;
  const start = backwards && page.contains(leftBy) ? leftBy : page.querySelector('h1');
  start?.focus({ preventScroll: true });
}

/** Nobody waits for the page's own work: a fault in it reaches the error log, the page stays. */
async function show(stop: OnTheWay, { place, shown }: Built, backwards: boolean): Promise<void> {
  await shown?.({ ...place, answer: answerOf(stop), backwards, signal: visit.signal });
}

onPhoneBack(() => void goBackOne());

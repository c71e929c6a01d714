/**
 * The pages and the trail that Back follows. One page is on screen at a time, and it is always the one
 * that the client is on: a change happens in one step once the new page is there, or not at all.
 * Forward, Back, the tabs, the phone's own Back and the jumps to a record all walk the same trail.
 *
 * Each stop on the trail is a page of its own, with what it was opened with: order A, its equipment,
 * order B and twice Back lead to order A as it was left. Once it lies on the trail no more, nothing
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
import { lazyModulesLoaded } from './lazy-modules.ts';
import { bindEvent } from './controls/binding.ts';
import { attempt } from './failures.ts';
import { pageRoom } from './frame.ts';
import { fragment } from './markup.ts';
import { isHeld, mayLeave } from './leaving.ts';
import { beginAtHeadline, callWindowBy } from './page-title.ts';
import { offerBack, onPhoneBack } from './phone-back.ts';

/** What each page is opened with, `void` for nothing. Pages are told apart by what of it is plain data. */
export interface Pages {}
/** What those pages answer that can be asked. */
export interface Answers {}

export type PageId = keyof Pages;
type Answer<Id extends PageId> = Id extends keyof Answers ? Answers[Id] : never;
type Arguments<Id extends PageId> = Pages[Id] extends void ? [] : [args: Pages[Id]];

/** A page on the trail, from the step there until Back, a tab or a jump drops it. */
export interface OpenPage<Id extends PageId = PageId> {
  /** Its ids are found with `getDOM` while it is on screen: before anything is awaited. */
  readonly page: HTMLElement;
  readonly args: Pages[Id];
  /** Ends when the page is dropped. */
  readonly signal: AbortSignal;
  /** Leaves the page, and tells who has asked what the user has entered here. */
  readonly answer: (answer: Answer<Id>) => Promise<void>;
  /**
   * For a page that is done: it leaves the trail wherever it lies by now, and nobody comes upon it
   * again. Who has gone elsewhere meanwhile stays there.
   */
  readonly leave: (how?: Leaving) => Promise<void>;
}

interface Leaving {
  /** With the page that it was opened from, when that is over too: a record's, once it has ended. */
  readonly withOpener?: boolean;
  /** What takes its place. */
  readonly to?: Stop;
}

/** From when a page comes on screen until another does. */
export interface Visit<Id extends PageId = PageId> extends OpenPage<Id> {
  /** Whether the user came here by going back. */
  readonly backwards: boolean;
  /** Ends when another page comes on screen. */
  readonly signal: AbortSignal;
}

/** What a page's module exports: its markup and, under exactly these names, the hooks it has. */
type PageModule<Id extends PageId, Exports = unknown> = {
  readonly markup: string;
} & {
  /** Builds what stays the same as long as the page lies on the trail. */
  readonly [Name in `${Id}Loaded`]?: (opened: OpenPage<Id>) => void;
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

interface OnTrail {
  readonly id: PageId;
  readonly args: unknown;
  /** Told what the user has entered there, or nothing, once they have left. */
  readonly answered?: (answer: unknown) => void;
  answer?: unknown;
  /** There once the page has been on screen. */
  built?: Built;
}

interface Built {
  readonly opened: OpenPage;
  readonly shown: ((visit: Visit) => void | Promise<void>) | undefined;
  readonly drop: () => void;
  /** Where the user left it, and by which control. */
  scrolled: number;
  leftBy: HTMLElement | null;
}

type AnyModule = { readonly markup: string } & Readonly<
  Record<string, ((opened: object) => void | Promise<void>) | string | undefined>
>;
/** Worked out when the step is made: pages may have left the trail since the user has set out. */
type Change = (trail: readonly OnTrail[]) => readonly OnTrail[];

const known = new Map<PageId, () => Promise<AnyModule>>();
const fetched = new Map<PageId, AnyModule>();
const moves = new Listeners<PageId>();
const turns = new Listeners();

/** The page on screen is the last one. */
let trail: readonly OnTrail[] = [];
let visit = new AbortController();
let latestStep = 0;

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
  return trail.at(-1)?.id;
}

/** The pages that Back leads to, the nearest last. */
export function pagesBelow(): readonly PageId[] {
  return trail.slice(0, -1).map(({ id }) => id);
}

/** Told of each page as it comes on screen, before the page itself. */
export function onTransition(listener: (page: PageId) => void, signal?: AbortSignal): void {
  moves.add(listener, signal);
}

/**
 * Told when the user turns to something else: another page, or another part of the one on screen. What
 * they have waited for must not come up there.
 */
export function onTurn(listener: () => void, signal: AbortSignal): void {
  moves.add(listener, signal);
  turns.add(listener, signal);
}

/** For a page with tabs of its own: the user has turned to another one. */
export function turn(): void {
  turns.emit();
}

/**
 * Shows a page, from which Back leads to the one on screen now. Answers whether it is there: when
 * the user moves elsewhere meanwhile, that holds.
 */
export function transition<Id extends PageId>(id: Id, ...[args]: Arguments<Id>): Promise<boolean> {
  return pushPage([id, args] as unknown as Stop);
}

/** The same for a page that was chosen elsewhere. */
export function pushPage(stop: Stop): Promise<boolean> {
  const next = onTrail(stop);
  return step((now) => (now.length > 0 && isSame(now.at(-1)!, next) ? now : [...now, next]));
}

/** The same in the place of the page on screen, which is dropped. */
export function replacePage<Id extends PageId>(id: Id, ...[args]: Arguments<Id>): Promise<boolean> {
  const left = trail.at(-1);
  const next = { id, args };
  return step((now) => [...now.filter((stop) => stop !== left), next]);
}

/** Shows a page and answers with what the user enters there; undefined when they leave it without. */
export function ask<Id extends PageId & keyof Answers>(
  id: Id,
  ...[args]: Arguments<Id>
): Promise<Answers[Id] | undefined> {
  return new Promise((resolve, reject) => {
    const next = { id, args, answered: resolve as (answer: unknown) => void };
    step((now) => [...now, next]).then((isThere) => {
      if (!isThere) resolve(undefined);
    }, reject);
  });
}

/** Goes back to a page and drops what lay above it; false when it doesn't lie on the trail. */
export async function backTo(id: PageId): Promise<boolean> {
  const index = trail.findLastIndex((stop) => stop.id === id);
  const above = trail.slice(index + 1);
  return index >= 0 && step((now) => now.filter((stop) => !above.includes(stop)), true);
}

/** Sets the whole trail at once and shows its last page, anew even when that is on screen. */
export function jumpTo(...stops: readonly [...Stop[], Stop]): Promise<boolean> {
  const next = stops.map(onTrail);
  const below = next.slice(0, -1);
  return step((now) => [
    ...below.map((stop) => now.find((one) => isSame(one, stop)) ?? stop),
    next.at(-1)!,
  ]);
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
  if (isHeld() && !(await mayLeave('back', visit.signal))) return true;
  const left = trail.at(-1);
  return trail.length > 1 && step((now) => now.filter((stop) => stop !== left), true);
}

/** To be asked by whoever leads the user elsewhere than back; with false they stay. */
export function mayGoElsewhere(): Promise<boolean> {
  return mayLeave('elsewhere', visit.signal);
}

/**
 * Gives up what was begun on the page on screen, as Back does, and opens it afresh. Who has asked for an
 * answer waits on.
 */
export async function openAnew(): Promise<boolean> {
  if (!(await mayLeave('back', visit.signal))) return false;
  const left = trail.at(-1)!;
  const { built: _, answer: __, ...afresh } = left;
  return step((now) => now.map((stop) => (stop === left ? afresh : stop)));
}

function onTrail(stop: Stop): OnTrail {
  const [id, args] = typeof stop === 'string' ? [stop, undefined] : stop;
  return { id, args };
}

function isSame(one: OnTrail, other: OnTrail): boolean {
  return one.id === other.id && JSON.stringify(one.args) === JSON.stringify(other.args);
}

/** A step of the user's. It gives way to their next one. */
function step(change: Change, backwards = false): Promise<boolean> {
  latestStep += 1;
  const thisStep = latestStep;
  return move(change, backwards, () => thisStep === latestStep);
}

/** Changes everything at once, in the same moment where the page's module is there already. */
async function move(
  change: Change,
  backwards: boolean,
  isStillMeant: () => boolean = () => true,
): Promise<boolean> {
  const next = change(trail);
  const to = next.at(-1)!;
  const module = fetched.get(to.id);
  if (!module) {
    await fetchModule(to.id);
    return isStillMeant() && move(change, backwards, isStillMeant);
  }

  const from = trail.at(-1);
  const dropped = trail.filter((stop) => !next.includes(stop));
  if (to !== from) {
    // Two pages of a kind have the same ids: only the one on screen is in the document.
    if (from?.built) takeAway(from.built);
    try {
      to.built ??= build(to, module);
    } catch (error) {
      if (from?.built) {
        putBack(from.built, true);
        lookAt(from.built, true);
      }
      throw error;
    }
  }
  trail = next;
  offerBack(trail.length - 1);
  if (to !== from) {
    visit.abort();
    visit = new AbortController();
    putBack(to.built!, backwards);
    moves.emit(to.id);
    void show(to.built!, backwards);
    // Last, or the browser would lay out the page once more.
    lookAt(to.built!, backwards);
  }
  for (const { built, answered, answer } of dropped) {
    built?.drop();
    if (!next.some((stop) => stop.answered === answered)) answered?.(answer);
  }
  return true;
}

async function fetchModule(id: PageId): Promise<AnyModule> {
  const isFirst = trail.length === 0 && known.has(id);
  if (!isFirst) await lazyModulesLoaded();
  const load = known.get(id);
  if (!load) throw new Error(`No page is registered as ${id}.`);
  const module = await load();
  fetched.set(id, module);
  return module;
}

function build(stop: OnTrail, module: AnyModule): Built {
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
  const controller = new AbortController();
  const opened: OpenPage = {
    page,
    args: args as Pages[PageId],
    signal: controller.signal,
    leave: (how) => leave(stop, how),
    async answer(answer: unknown) {
      stop.answer = answer;
      // Who has asked hears of it once this page is gone.
      await leave(stop);
    },
  };
  try {
    void hook(module, `${id}Loaded`)?.(opened);
  } catch (error) {
    page.remove();
    throw error;
  }
  return {
    opened,
    shown: hook(module, `${id}Shown`),
    drop: () => controller.abort(),
    scrolled: 0,
    leftBy: null,
  };
}

function hook(module: AnyModule, name: string) {
  return module[name] as ((opened: object) => void | Promise<void>) | undefined;
}

async function leave(stop: OnTrail, { withOpener = false, to }: Leaving = {}): Promise<void> {
  const instead = to ? [onTrail(to)] : [];
  const without: Change = (now) => {
    const opener = withOpener ? now[now.indexOf(stop) - 1] : undefined;
    const next = now.flatMap((one) => (one === stop ? instead : one === opener ? [] : one));
    return next.length > 0 ? next : now;
  };
  // No step, so that one which the user has begun goes on.
  await move(without, !to);
}

function takeAway(left: Built): void {
  const { page } = left.opened;
  left.scrolled = page.scrollTop;
  left.leftBy = document.activeElement?.closest<HTMLElement>('button, a') ?? null;
  page.remove();
}

function putBack({ opened: { page } }: Built, backwards: boolean): void {
  page.dataset.came = backwards ? 'back' : 'on';
  pageRoom.append(page);
  callWindowBy(page);
}

/** Goes on where the user left it, or begins at its top. */
function lookAt({ opened: { page }, scrolled, leftBy }: Built, backwards: boolean): void {
  if (backwards) page.scrollTop = scrolled;
  if (backwards && leftBy && page.contains(leftBy)) leftBy.focus({ preventScroll: true });
  else beginAtHeadline();
}

/** Nobody waits for the page's own work: a fault in it reaches the error log, the page stays. */
async function show({ opened, shown }: Built, backwards: boolean): Promise<void> {
  await shown?.({ ...opened, backwards, signal: visit.signal });
}

onPhoneBack(() => void attempt(goBackOne));

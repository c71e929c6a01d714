/**
 * The pages, and the trail of open pages that Back follows. One page is on screen at a time. It changes in
 * one step once the new page is loaded, or not at all. Forward, Back, the tabs, the phone's own Back and
 * links to a record all use the same trail.
 *
 * The same page can be on the trail several times, with different arguments: after order A, its equipment and
 * order B, Back leads to the equipment, and then to order A as it was left. A page that is dropped from the
 * trail leaves nothing behind. Each page's module declares the page's arguments, and its answer in `Answers`
 * if it gives one:
 *
 *     declare module '../../kit/pages.ts' {
 *       interface Pages {
 *         pageWOEdit: { readonly id: string };
 *       }
 *     }
 *     await transition('pageWOEdit', { id });
 */
import { Listeners } from '../core/listeners.ts';
import { device } from '../device/bridge.ts';
import { lazyModulesLoaded } from './lazy-modules.ts';
import { bindEvent } from './controls/binding.ts';
import { attempt, isAbortError } from './failures.ts';
import { pageRoom } from './frame.ts';
import { fragment } from './markup.ts';
import { isHeld, mayLeave } from './leaving.ts';
import { beginAtHeadline, callWindowBy } from './page-title.ts';
import { offerBack, onPhoneBack } from './phone-back.ts';
import { turn, whileUserWaits } from './turns.ts';

/** The arguments of each page, `void` for none. Pages with the same arguments as JSON count as the same. */
export interface Pages {}
/** What `ask` gets from the pages that answer. */
export interface Answers {}

export type PageId = keyof Pages;
type Answer<Id extends PageId> = Id extends keyof Answers ? Answers[Id] : never;
type Arguments<Id extends PageId> = Pages[Id] extends void ? [] : [args: Pages[Id]];

/** A page on the trail, until Back, a tab or a link drops it. */
export interface OpenPage<Id extends PageId = PageId> {
  /** `getDOM` finds its elements by id only while it is on screen: call it before you await anything. */
  readonly page: HTMLElement;
  readonly args: Pages[Id];
  /** Ends when the page is dropped. */
  readonly signal: AbortSignal;
  /** Leaves the page, and gives the answer to whoever opened it with `ask`. */
  readonly answer: (answer: Answer<Id>) => Promise<void>;
  /**
   * For a page that is done: drops it from the trail, wherever it is by now. If the user is on another page
   * already, they stay there.
   */
  readonly leave: (how?: Leaving) => Promise<void>;
}

interface Leaving {
  /** Also drops the page that it was opened from, such as that of a record that was just closed. */
  readonly withOpener?: boolean;
  /** The page that takes its place. */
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
  /** Called once, to build what stays the same while the page is on the trail. */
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
  /** Called once the page is dropped, with its answer or undefined. */
  readonly answered?: (answer: unknown) => void;
  answer?: unknown;
  /** Set once the page has been on screen. */
  built?: Built;
}

interface Built {
  readonly opened: OpenPage;
  readonly shown: ((visit: Visit) => void | Promise<void>) | undefined;
  readonly drop: () => void;
  /** The scroll position and the control at which the user left the page. */
  scrolled: number;
  leftBy: HTMLElement | null;
}

type AnyModule = { readonly markup: string } & Readonly<
  Record<string, ((opened: object) => void | Promise<void>) | string | undefined>
>;
/** Computes the new trail. Called when the page is loaded, since the trail may have changed since the tap. */
type Change = (trail: readonly OnTrail[]) => readonly OnTrail[];

const loaders = new Map<PageId, () => Promise<AnyModule>>();
const fetched = new Map<PageId, AnyModule>();
const moves = new Listeners<PageId>();

/** The page on screen is the last one. */
let trail: readonly OnTrail[] = [];
let visit = new AbortController();
let latestStep = 0;

/** Registers pages; each is loaded when it is first shown. */
export function registerPages<Modules extends Partial<Record<PageId, object>>>(pages: {
  readonly [Id in keyof Modules & PageId]: () => Promise<Modules[Id] & PageModule<Id, Modules[Id]>>;
}): void {
  for (const [id, load] of Object.entries(pages)) {
    loaders.set(id as PageId, load as () => Promise<AnyModule>);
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

/** Called with each page that comes on screen, before the page's own hook. */
export function onTransition(listener: (page: PageId) => void, signal?: AbortSignal): void {
  moves.add(listener, signal);
}

/**
 * Shows a page; Back leads from there to the one on screen now. Answers false if the user has turned to
 * something else while the page was loading.
 */
export function transition<Id extends PageId>(id: Id, ...[args]: Arguments<Id>): Promise<boolean> {
  return pushPage([id, args] as unknown as Stop);
}

/** The same for a page and its arguments in one value. */
export function pushPage(stop: Stop): Promise<boolean> {
  const next = onTrail(stop);
  return open(next, (now) => (now.length > 0 && isSame(now.at(-1)!, next) ? now : [...now, next]));
}

/** The same, but the new page replaces the one on screen. */
export function replacePage<Id extends PageId>(id: Id, ...[args]: Arguments<Id>): Promise<boolean> {
  const left = trail.at(-1);
  const next = { id, args };
  return step((now) => [...now.filter((stop) => stop !== left), next]);
}

/** Shows a page and answers what the user enters there; undefined if they leave it without an answer. */
export function ask<Id extends PageId & keyof Answers>(
  id: Id,
  ...[args]: Arguments<Id>
): Promise<Answers[Id] | undefined> {
  return new Promise((resolve, reject) => {
    const next = { id, args, answered: resolve as (answer: unknown) => void };
    open(next, (now) => [...now, next]).then((isThere) => {
      if (!isThere) resolve(undefined);
    }, reject);
  });
}

/** Goes back to a page and drops those above it; false if it isn't on the trail. */
export async function backTo(id: PageId): Promise<boolean> {
  const index = trail.findLastIndex((stop) => stop.id === id);
  const above = trail.slice(index + 1);
  return index >= 0 && step((now) => now.filter((stop) => !above.includes(stop)), true);
}

/** Replaces the whole trail and shows its last page, which is built anew even if it is on screen. */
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
 * What every Back does: closes an open dialog, or else asks the page's questions and goes back one page.
 * False if there was no page to go back to.
 */
export async function goBackOne(): Promise<boolean> {
  const dialog = document.querySelector<HTMLDialogElement>('dialog:modal');
  if (dialog) {
    // The device closes its own dialogs.
    if (!(await device.dialogs.dismiss())) dialog.close();
    return true;
  }
  turn();
  if (isHeld() && !(await mayLeave('back', visit.signal))) return true;
  const left = trail.at(-1);
  return trail.length > 1 && step((now) => now.filter((stop) => stop !== left), true);
}

/** To be called before the client leads the user anywhere but back; with false they stay. */
export function mayGoElsewhere(): Promise<boolean> {
  return mayLeave('elsewhere', visit.signal);
}

/**
 * Opens the page on screen anew, after the same questions as before Back, which may discard its drafts. If
 * the page was opened with `ask`, its answer is still awaited.
 */
export async function openAnew(): Promise<boolean> {
  return (await mayLeave('back', visit.signal)) && buildAnew();
}

/** The same without a question: the page finds its drafts as they are stored by then. */
export function buildAnew(): Promise<boolean> {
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

/** Puts a page on top of the others, unless the user turns to something else while its module is loading. */
async function open({ id }: OnTrail, change: Change): Promise<boolean> {
  // A page that was tapped before, and is still loading, is no longer wanted.
  latestStep += 1;
  try {
    if (!fetched.has(id)) await whileUserWaits(() => fetchModule(id));
  } catch (error) {
    if (isAbortError(error)) return false;
    throw error;
  }
  return step(change);
}

/** A change of page by the user. If they make another one while the page is loading, only that counts. */
function step(change: Change, backwards = false): Promise<boolean> {
  turn();
  latestStep += 1;
  const thisStep = latestStep;
  return move(change, backwards, () => thisStep === latestStep);
}

/** Changes trail and screen together, at once if the page's module is loaded already. */
async function move(
  change: Change,
  backwards: boolean,
  isLatest: () => boolean = () => true,
): Promise<boolean> {
  const next = change(trail);
  const to = next.at(-1)!;
  const module = fetched.get(to.id);
  if (!module) {
    await fetchModule(to.id);
    return isLatest() && move(change, backwards, isLatest);
  }

  const from = trail.at(-1);
  const dropped = trail.filter((stop) => !next.includes(stop));
  if (to !== from) {
    // Two pages of a kind have the same ids: only the one on screen is in the document.
    if (from?.built) detach(from.built);
    try {
      to.built ??= build(to, module);
    } catch (error) {
      if (from?.built) {
        attach(from.built, true);
        restoreView(from.built, true);
      }
      throw error;
    }
  }
  trail = next;
  offerBack(trail.length - 1);
  if (to !== from) {
    visit.abort();
    visit = new AbortController();
    closePickers();
    attach(to.built!, backwards);
    moves.emit(to.id);
    void show(to.built!, backwards);
    // Last, or the browser would lay out the page once more.
    restoreView(to.built!, backwards);
  }
  for (const { built, answered, answer } of dropped) {
    built?.drop();
    if (!next.some((stop) => stop.answered === answered)) answered?.(answer);
  }
  return true;
}

/**
 * The camera, the scanner and the lists to search belong to the page that has opened them, and would cover the
 * next one: a notification may lead there. Questions and alerts stay, since they must be read.
 */
function closePickers(): void {
  const pickers = document.querySelectorAll<HTMLDialogElement>('dialog:modal:not(.dialog)');
  for (const picker of pickers) picker.close();
}

async function fetchModule(id: PageId): Promise<AnyModule> {
  const isFirst = trail.length === 0 && loaders.has(id);
  if (!isFirst) await lazyModulesLoaded();
  const load = loaders.get(id);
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
  // Lets the headline take the focus when the page comes on screen.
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
      // Dropping the page hands over the answer.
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
  // Not a `step`: that would cancel one which the user has just begun.
  await move(without, !to);
}

function detach(left: Built): void {
  const { page } = left.opened;
  left.scrolled = page.scrollTop;
  left.leftBy = document.activeElement?.closest<HTMLElement>('button, a') ?? null;
  page.remove();
}

function attach({ opened: { page } }: Built, backwards: boolean): void {
  page.dataset.came = backwards ? 'back' : 'on';
  pageRoom.append(page);
  callWindowBy(page);
}

/** After Back, restores scroll position and focus; otherwise begins at the headline. */
function restoreView({ opened: { page }, scrolled, leftBy }: Built, backwards: boolean): void {
  if (backwards) page.scrollTop = scrolled;
  if (backwards && leftBy && page.contains(leftBy)) leftBy.focus({ preventScroll: true });
  else beginAtHeadline();
}

/** Nothing waits for the page's hook: if it fails, the page stays, and the error reaches the error log. */
async function show({ opened, shown }: Built, backwards: boolean): Promise<void> {
  await shown?.({ ...opened, backwards, signal: visit.signal });
}

onPhoneBack(() => void attempt(goBackOne));

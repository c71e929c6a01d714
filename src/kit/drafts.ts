/**
 * What a user has typed and not yet saved. It is kept for them and their record until it is saved
 * or discarded: neither a restart, nor an update of the client, nor a way back loses it.
 */
import { getPMO } from '../core/session/session.ts';
import { tryStore } from '../core/store/try-store.ts';
import { commit, delKV, getKV, setKV, type StoreOp, type StoreOps } from '../core/store/store.ts';
import { decodeJSON } from '../core/store/stored.ts';
import { agrees } from '../core/strings/alerts.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { record } from '../core/text/decode.ts';
import { exec } from '../device/bridge.ts';

/** How long after the last change a draft is kept. */
const PAUSE = 300;

/** Another window has saved the draft, or given it up. */
class EndedElsewhere extends Error {}

const open = new Set<Draft<object>>();
/** By key, what is not in the store: it is on its way there, or there was no room for it. */
const unkept = new Map<string, string>();

// A page that goes takes along what is on its way. This comes after the drafts have kept what was typed last.
for (const end of ['pagehide', 'visibilitychange']) {
  addEventListener(end, () => {
    for (const [key, text] of unkept) exec('Notes', 'write', [key, text]);
  });
}

/** Keeps what the page before this one was not given the time for. To be done before any draft is opened. */
export async function restoreDrafts(): Promise<void> {
  await Promise.all(exec('Notes', 'read', []).map(([key, text]) => keep(key, text)));
}

async function keep(key: string, text: string): Promise<void> {
  unkept.set(key, text);
  if ((await tryStore(setKV(key, text))) && unkept.get(key) === text) forget(key);
}

function forget(key: string): void {
  unkept.delete(key);
  exec('Notes', 'write', [key, undefined]);
}

/** Whether something typed on the page is not saved yet, among the drafts that are `meant`. */
export function hasUnsavedInput(meant: (storeKey: string) => boolean = () => true): boolean {
  return [...open].some((draft) => draft.isUnsaved && meant(draft.storeKey));
}

/** What stands in a form that is open, here or on a page below; undefined where it isn't. */
export const typedIn = <T extends object>(key: string) =>
  [...open].find(({ storeKey }) => storeKey === storeKeyOf(key))?.value as T | undefined;

/**
 * The draft of these fields, `saved` being what the record holds. The key names the record and the
 * form (`wo_17_comment`); the user is added here. It stays open until the signal ends. What it has
 * `begun` with stays as it was at the first word, and is no input by itself: when that was, or for whom.
 * What `isOver` already, because it was saved or given up elsewhere, is dropped.
 */
export async function draft<T extends object>(
  key: string,
  saved: T,
  signal: AbortSignal,
  begun: readonly (keyof T)[] = [],
  isOver?: (left: Partial<T>) => Promise<boolean>,
): Promise<Draft<T>> {
  const storeKey = storeKeyOf(key);
  const kept = await getKV(storeKey);
  let typed = record(decodeJSON(unkept.get(storeKey) ?? kept)) as Partial<T>;
  if (await isOver?.(typed)) {
    await discardDraft(key);
    typed = {};
  }
  const then = begun.map((name) => [name, typed[name] ?? saved[name]]);
  const began = Object.fromEntries(then) as Partial<T>;
  return new Draft(storeKey, { ...saved, ...began }, typed, signal, began);
}

/** For whoever has saved what was typed on a page that is closed. */
export async function discardDraft(key: string): Promise<void> {
  forget(storeKeyOf(key));
  await delKV(storeKeyOf(key));
}

/**
 * Saves what was typed in these drafts, by work that removes them with the steps it is given. What another
 * window has saved already is saved once more only if the user wants that; false when they don't.
 */
export async function saveOnce(
  drafts: readonly Pick<Draft<object>, 'removal' | 'removalOnce'>[],
  work: (removal: StoreOps) => Promise<unknown>,
): Promise<boolean> {
  try {
    await work(drafts.map(({ removalOnce }) => removalOnce));
  } catch (error) {
    if (!(error instanceof EndedElsewhere)) throw error;
    if (!(await agrees(STRINGS.SAVE_ONCE_MORE, STRINGS.CANCEL_YES_BUTTONS))) return false;
    await work(drafts.map(({ removal }) => removal));
  }
  return true;
}

/** Where it is kept: whoever watches it sees whether there is one. */
export const storeKeyOf = (key: string) => `draft_${getPMO().id}_${key}`;

export class Draft<T extends object> {
  readonly #key: string;
  readonly #saved: T;
  readonly #begun: Partial<T>;
  #typed: Partial<T> = {};
  /** What of it was on its way to the store last. */
  #kept: Partial<T>;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(key: string, saved: T, typed: Partial<T>, signal: AbortSignal, begun: Partial<T>) {
    this.#key = key;
    this.#saved = saved;
    this.#begun = begun;
    this.#typed = this.#changed(typed);
    this.#kept = this.#typed;
    if (signal.aborted) return;
    open.add(this);
    signal.addEventListener('abort', () => {
      open.delete(this);
      this.#keep();
    });
    // A reload still leaves time to write before it begins, but none once the page is hidden.
    addEventListener('beforeunload', () => this.#keep(), { signal });
    document.addEventListener('visibilitychange', () => this.#keep(), { signal });
  }

  get storeKey(): string {
    return this.#key;
  }

  /** What the form shows: the saved values, and over them what was typed. */
  get value(): T {
    return { ...this.#saved, ...this.#typed };
  }

  get isUnsaved(): boolean {
    return Object.keys(this.#typed).length > 0;
  }

  /** Takes what was typed. A field that is back at its saved value is no longer part of the draft. */
  change(fields: Partial<T>): void {
    this.#typed = this.#changed({ ...this.#typed, ...fields });
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.#keep(), PAUSE);
  }

  /** The same, kept at once and in one transaction with the steps; fails when the device has no room. */
  async keepWith(steps: StoreOps, fields: Partial<T>): Promise<void> {
    const text = JSON.stringify(this.#changed({ ...this.#typed, ...fields }));
    await commit([[this.#key, text], ...steps]);
    forget(this.#key);
    this.change(fields);
  }

  /** Follows what another window has kept of it, or ended. What was typed here since then stays. */
  async renew(): Promise<void> {
    const kept = record(
      decodeJSON(unkept.get(this.#key) ?? (await getKV(this.#key))),
    ) as Partial<T>;
    const names = Object.keys({ ...this.#kept, ...this.#typed }) as (keyof T)[];
    const since = names.filter((name) => !isSame(this.#typed[name], this.#kept[name]));
    const { value } = this;
    this.#kept = kept;
    this.#typed = this.#changed({
      ...kept,
      ...Object.fromEntries(since.map((name) => [name, value[name]])),
    });
  }

  /** Removes the draft in the transaction that saves what was typed; `discard` what was taken after that. */
  get removal(): StoreOp {
    return [this.#key, () => undefined];
  }

  /** The same, but it fails when another window has saved the draft, or given it up. */
  get removalOnce(): StoreOp {
    const isKept = this.isUnsaved && this.#timer === undefined && !unkept.has(this.#key);
    const removeOnce = (kept: string | undefined) => {
      if (isKept && kept === undefined) throw new EndedElsewhere();
      return undefined;
    };
    return [this.#key, removeOnce];
  }

  /** Saves what was `taken` of it, as `saveOnce` does. */
  async save(taken: T, work: (removal: StoreOp) => Promise<unknown>): Promise<boolean> {
    if (!(await saveOnce([this], ([removal]) => work(removal!)))) return false;
    await this.discard(taken);
    return true;
  }

  /**
   * Leaves the saved values: the rest was saved, or the user doesn't want it. Where they have typed
   * on since it was `taken` to be saved, the draft stays.
   */
  async discard(taken: T = this.value): Promise<void> {
    if (!isSame(taken, this.value)) {
      // Saving has removed what was kept of it.
      this.change({});
      return;
    }
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#typed = {};
    this.#kept = {};
    forget(this.#key);
    await delKV(this.#key);
  }

  #changed(fields: Partial<T>): Partial<T> {
    const saved = this.#saved as Partial<T>;
    const names = Object.keys(fields) as (keyof T)[];
    const changed = names.filter((name) => !isSame(fields[name], saved[name]));
    if (changed.length === 0) return {};
    return { ...this.#begun, ...Object.fromEntries(changed.map((name) => [name, fields[name]])) };
  }

  /** Writes at once what waits to be written. */
  #keep(): void {
    if (this.#timer === undefined) return;
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#kept = this.#typed;
    if (!this.isUnsaved) return void this.discard();
    void keep(this.#key, JSON.stringify(this.#typed));
  }
}

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/**
 * Drafts: what a user has typed and not saved yet. A draft is stored for its user and record until it is
 * saved or discarded. It survives a restart, an update of the client, and Back.
 */
import { getPMO } from '../core/session/session.ts';
import { tryStore } from '../core/store/try-store.ts';
import {
  commit,
  delKV,
  getKV,
  keysUnder,
  remove,
  setKV,
  type StoreOp,
  type StoreOps,
} from '../core/store/store.ts';
import { decodeJSON } from '../core/store/stored.ts';
import { agrees } from './dialogs.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { record, text } from '../core/text/decode.ts';
import { asInField } from '../core/text/line-breaks.ts';
import { device } from '../device/bridge.ts';

/** In milliseconds: how long after the last key a draft is stored. */
const PAUSE = 300;

/** Another window has saved or discarded the draft. */
class EndedElsewhere extends Error {}

const open = new Set<Draft<object>>();
/** By store key: drafts that are still being stored, or for which the device had no room. */
const unstored = new Map<string, string>();

// A page that is closed may not finish storing them, but notes are written at once. The drafts' own listeners
// run before this one, so that it also gets what was typed last.
for (const end of ['pagehide', 'visibilitychange']) {
  addEventListener(end, () => {
    for (const [key, text] of unstored) device.notes.write(key, text);
  });
}

/** Stores what the last page had no time to store. Must be done before any draft is opened. */
export async function restoreDrafts(): Promise<void> {
  await Promise.all(device.notes.read().map(([key, text]) => keep(key, text)));
}

async function keep(key: string, text: string): Promise<void> {
  unstored.set(key, text);
  if ((await tryStore(setKV(key, text))) && unstored.get(key) === text) forget(key);
}

function forget(key: string): void {
  unstored.delete(key);
  device.notes.write(key, undefined);
}

/** Whether an open form has unsaved input. */
export const hasUnsavedInput = (): boolean => [...open].some(({ isUnsaved }) => isUnsaved);

/** The keys of all drafts that begin like this and have unsaved input, also where their form is closed. */
export async function unsavedUnder(beginning: string): Promise<readonly string[]> {
  const begins = (storeKey: string) => storeKey.startsWith(storeKeyOf(beginning));
  const [stored = []] = await keysUnder([storeKeyOf(beginning)]);
  const found = new Set([...stored, ...[...unstored.keys()].filter(begins)]);
  for (const { storeKey, isUnsaved } of open) {
    if (!begins(storeKey)) continue;
    if (isUnsaved) found.add(storeKey);
    else found.delete(storeKey);
  }
  return [...found].map((storeKey) => storeKey.slice(storeKeyOf('').length));
}

/**
 * Opens the draft of a form until the signal ends. `saved` has the record's values. The key names the record
 * and the form (`wo_17_comment`); the user's id is added here.
 *
 * The `fixed` fields keep the values that they had when the user began to type, such as when that was. They
 * don't count as input. If `isObsolete` says that the stored draft was saved or discarded already, it is
 * dropped.
 */
export async function draft<T extends object>(
  key: string,
  saved: T,
  signal: AbortSignal,
  fixed: readonly (keyof T)[] = [],
  isObsolete?: (stored: Partial<T>) => Promise<boolean>,
): Promise<Draft<T>> {
  const storeKey = storeKeyOf(key);
  const stored = await getKV(storeKey);
  let typed = record(decodeJSON(unstored.get(storeKey) ?? stored)) as Partial<T>;
  if (await isObsolete?.(typed)) {
    await removeStored(storeKey);
    typed = {};
  }
  const values = fixed.map((name) => [name, typed[name] ?? saved[name]]);
  const fixedValues = Object.fromEntries(values) as Partial<T>;
  return new Draft(storeKey, { ...saved, ...fixedValues }, typed, signal, fixedValues);
}

async function removeStored(storeKey: string): Promise<void> {
  forget(storeKey);
  await delKV(storeKey);
}

/** Discards the draft of another form that a change has ended, as when the form's record was closed. */
export async function discardDraft(key: string): Promise<void> {
  const opened = [...open].find(({ storeKey }) => storeKey === storeKeyOf(key));
  await (opened?.discard() ?? removeStored(storeKeyOf(key)));
}

/** The photos that these stored drafts stand for: they were taken on this device and not saved. */
export const photosIn = (stored: readonly (string | undefined)[]): readonly string[] =>
  stored.flatMap((draft) => text(record(decodeJSON(draft))['address']) || []);

/** Removes such drafts in the transaction of the change. Call `discardDraft` for each after it. */
export const removalOf = (keys: readonly string[]): StoreOps => remove(keys.map(storeKeyOf));

/**
 * Saves drafts with `work`, which must commit the store operations that it is given: they remove the drafts.
 * If another window has saved or discarded one of them, the user is asked whether to save it once more; the
 * answer is false if they don't want to. `question` names what that is, where it isn't on screen by itself.
 */
export async function saveOnce(
  drafts: readonly Pick<Draft<object>, 'removal' | 'removalOnce'>[],
  work: (removal: StoreOps) => Promise<unknown>,
  question: string = STRINGS.SAVE_ONCE_MORE,
): Promise<boolean> {
  try {
    await work(drafts.map(({ removalOnce }) => removalOnce));
  } catch (error) {
    if (!(error instanceof EndedElsewhere)) throw error;
    if (!(await agrees(question, STRINGS.CANCEL_YES_BUTTONS))) return false;
    await work(drafts.map(({ removal }) => removal));
  }
  return true;
}

/** Where a draft is stored. Whoever watches this key sees whether there is one. */
export const storeKeyOf = (key: string) => `draft_${getPMO().id}_${key}`;

/** What was typed in a form. */
interface Input<T> {
  typed: Partial<T>;
  /** What was stored last. */
  stored: Partial<T>;
  timer: ReturnType<typeof setTimeout> | undefined;
}

export class Draft<T extends object> {
  readonly #key: string;
  readonly #saved: T;
  readonly #fixed: Partial<T>;
  /**
   * A record can be open twice, on pages below each other. Its forms have their input in common: what is
   * saved in one must not wait in the other. A form with `fixed` fields is about something new, which has an
   * identity of its own.
   */
  readonly #input: Input<T>;

  constructor(key: string, saved: T, typed: Partial<T>, signal: AbortSignal, fixed: Partial<T>) {
    this.#key = key;
    this.#saved = saved;
    this.#fixed = fixed;
    const changed = this.#changed(typed);
    const isOfRecord = Object.keys(fixed).length === 0;
    const twin = isOfRecord ? [...open].find((one) => one.#key === key) : undefined;
    this.#input = twin
      ? (twin.#input as Input<T>)
      : { typed: changed, stored: changed, timer: undefined };
    if (signal.aborted) return;
    open.add(this);
    signal.addEventListener('abort', () => {
      open.delete(this);
      this.#keep();
    });
    // Before a reload there is still time to store it. Once the page is hidden there may be none.
    addEventListener('beforeunload', () => this.#keep(), { signal });
    document.addEventListener('visibilitychange', () => this.#keep(), { signal });
  }

  get storeKey(): string {
    return this.#key;
  }

  /** What the form shows: the saved values, with what was typed on top. */
  get value(): T {
    return { ...this.#saved, ...this.#input.typed };
  }

  get isUnsaved(): boolean {
    return Object.keys(this.#input.typed).length > 0;
  }

  /** Whether the record is open once more in this window: then the input is still there when this form is left. */
  get isOpenTwice(): boolean {
    return [...open].some((one) => one !== this && one.#input === this.#input);
  }

  /**
   * Adds what was typed. A field that is back at its saved value, or at the one that the form has `proposed`, is
   * no longer part of the draft.
   */
  change(fields: Partial<T>, proposed: Partial<T> = {}): void {
    const typed = { ...this.#input.typed, ...fields };
    for (const name of Object.keys(proposed) as (keyof T)[]) {
      if (isSame(typed[name], proposed[name])) typed[name] = this.#saved[name];
    }
    this.#input.typed = this.#changed(typed);
    clearTimeout(this.#input.timer);
    this.#input.timer = setTimeout(() => this.#keep(), PAUSE);
  }

  /** The same, but stored at once, in one transaction with `ops`. Fails if the device has no room. */
  async keepWith(ops: StoreOps, fields: Partial<T>): Promise<void> {
    // What was typed before is stored first: the timer would store it afterwards, without `fields`.
    this.#keep();
    const typed = this.#changed({ ...this.#input.typed, ...fields });
    this.#input.stored = typed;
    await commit([[this.#key, JSON.stringify(typed)], ...ops]);
    forget(this.#key);
    this.#input.typed = this.#changed({ ...this.#input.typed, ...fields });
    // What was typed meanwhile may have been stored without `fields`. Otherwise nothing is left to store: another
    // form may have saved the draft by the time that the timer ends, and would find it again.
    if (!isSame(this.#input.typed, typed)) this.change({});
  }

  /** Takes over what another window has stored or removed. What was typed here since the last time stays. */
  async renew(): Promise<void> {
    const stored = record(
      decodeJSON(unstored.get(this.#key) ?? (await getKV(this.#key))),
    ) as Partial<T>;
    const names = Object.keys({ ...this.#input.stored, ...this.#input.typed }) as (keyof T)[];
    const since = names.filter(
      (name) => !isSame(this.#input.typed[name], this.#input.stored[name]),
    );
    const { value } = this;
    this.#input.stored = stored;
    this.#input.typed = this.#changed({
      ...stored,
      ...Object.fromEntries(since.map((name) => [name, value[name]])),
    });
  }

  /** Whether another window has gone on with this draft, and nothing was typed here since. */
  async isContinued(): Promise<boolean> {
    const { stored: last } = this.#input;
    const isBeingStored = unstored.has(this.#key);
    const stored = await getKV(this.#key);
    if (!stored || isBeingStored || this.#isOther(stored)) return false;
    const found = this.#changed(record(decodeJSON(stored)) as Partial<T>);
    // It may have been stored or saved here meanwhile.
    const isSettled = this.#input.timer === undefined && this.#input.stored === last;
    return isSettled && !isSame(found, last);
  }

  /** Removes the draft in the transaction that saves it. Call `discard` after that. */
  get removal(): StoreOp {
    return [this.#key, (stored) => (this.#isOther(stored) ? stored : undefined)];
  }

  /**
   * The same, but the transaction fails if another window has saved or discarded the draft. Other input that
   * it has stored there stays.
   */
  get removalOnce(): StoreOp {
    const isStored = this.isUnsaved && this.#input.timer === undefined && !unstored.has(this.#key);
    const removeOwn = this.#ownRemoval();
    const removeOnce = (stored: string | undefined) => {
      if (isStored && stored === undefined) throw new EndedElsewhere();
      return removeOwn(stored);
    };
    return [this.#key, removeOnce];
  }

  /** Saves the draft like `saveOnce`. `entered` is its value at the moment of saving. */
  async save(entered: T, work: (removal: StoreOp) => Promise<unknown>): Promise<boolean> {
    const { stored } = this.#input;
    const isBeingStored = unstored.has(this.#key);
    if (!(await saveOnce([this], ([removal]) => work(removal!)))) return false;
    // The stored draft was removed with that, unless it was stored once more since.
    if (this.#input.stored === stored && !isBeingStored) this.#reset(entered);
    else await this.discard(entered);
    return true;
  }

  /**
   * Goes back to the saved values, because the draft was saved or the user doesn't want it. If they have
   * typed since `entered` was read, the draft stays.
   */
  async discard(entered: T = this.value): Promise<void> {
    const removeOwn = this.#ownRemoval();
    if (this.#reset(entered)) await commit([[this.#key, removeOwn]]);
  }

  /** The same in memory alone. False if the draft stays. */
  #reset(entered: T): boolean {
    if (!isSame(entered, this.value)) {
      // The saving transaction has removed the stored draft: this stores it again.
      this.change({});
      return false;
    }
    clearTimeout(this.#input.timer);
    this.#input.timer = undefined;
    this.#input.typed = {};
    this.#input.stored = {};
    forget(this.#key);
    return true;
  }

  /** Returns an update that removes the draft, unless another window has stored other input there since. */
  #ownRemoval(): (stored: string | undefined) => string | undefined {
    const { typed, stored: last } = this.#input;
    const isOfRecord = Object.keys(this.#fixed).length === 0;
    const isBeingStored = unstored.has(this.#key);
    return (stored) => {
      const found = this.#changed(record(decodeJSON(stored)) as Partial<T>);
      const isKnown = [typed, last].some((one) => isSame(this.#changed(one), found));
      const isOther = isOfRecord ? !isKnown && !isBeingStored : this.#isOther(stored);
      return isOther ? stored : undefined;
    };
  }

  /** Whether another window has kept something new of its own under this key: then a `fixed` field differs. */
  #isOther(stored: string | undefined): boolean {
    const typed = record(decodeJSON(stored));
    return Object.entries(this.#fixed).some(
      ([name, value]) => name in typed && !isSame(typed[name], value),
    );
  }

  #changed(fields: Partial<T>): Partial<T> {
    const changed = changedFrom(this.#saved, fields);
    return Object.keys(changed).length > 0 ? { ...this.#fixed, ...changed } : {};
  }

  /** Stores at once what the timer would store later. */
  #keep(): void {
    if (this.#input.timer === undefined) return;
    clearTimeout(this.#input.timer);
    this.#input.timer = undefined;
    if (!this.isUnsaved) return void this.discard();
    this.#input.stored = this.#input.typed;
    void keep(this.#key, JSON.stringify(this.#input.typed));
  }
}

/**
 * The fields that differ from the saved ones. A draft keeps no others: they would hide what a colleague changes
 * later.
 */
export function changedFrom<T extends object>(saved: T, fields: Partial<T>): Partial<T> {
  const names = Object.keys(fields) as (keyof T)[];
  const changed = names.filter((name) => !isSame(fields[name], saved[name]));
  return Object.fromEntries(changed.map((name) => [name, fields[name]])) as Partial<T>;
}

const isSame = (one: unknown, other: unknown) => written(one) === written(other);
const written = (value: unknown) =>
  JSON.stringify(value, (_, part: unknown) => (typeof part === 'string' ? asInField(part) : part));

/**
 * One JSON value of the store, as typed data. It is decoded once and then held in memory, until this window or
 * another one changes it. Only one module owns a key, and nobody changes a value in place.
 */
import { logError } from '../errors.ts';
import { commit, getKVs, onChanged, type StoreOp } from './store.ts';

export class Stored<T> {
  readonly #key: () => string;
  readonly #decode: (json: unknown) => T | undefined;
  readonly #empty: T;
  readonly #encode: (value: T) => unknown;
  /** The value in memory, shared by all readers until it is changed. */
  #reading: { key: string; value: Promise<T> } | undefined;
  /** The last text that was decoded or encoded, so that it isn't decoded again. */
  #known: { text: string; value: T } | undefined;

  constructor(
    key: string | (() => string),
    decode: (json: unknown) => T | undefined,
    empty: T,
    encode: (value: T) => unknown = (value) => value,
  ) {
    this.#key = typeof key === 'string' ? () => key : key;
    this.#decode = decode;
    this.#empty = empty;
    this.#encode = encode;
    onChanged((keys) => {
      if (this.#reading && keys.includes(this.#reading.key)) this.#reading = undefined;
    });
  }

  get key(): string {
    return this.#key();
  }

  read(): Promise<T> {
    const key = this.#key();
    if (this.#reading?.key === key) return this.#reading.value;
    const value = getKVs([key]).then(([text]) => this.#fromText(text));
    const reading = { key, value };
    this.#reading = reading;
    value.catch(() => {
      if (this.#reading === reading) this.#reading = undefined;
    });
    return value;
  }

  /** Writing undefined removes the value. */
  async write(value: T): Promise<void> {
    const text = this.#toText(value);
    await commit([[this.#key(), text ?? (() => undefined)]]);
  }

  async update(change: (value: T) => T): Promise<T> {
    let changed = this.#empty;
    await commit([
      this.updateOp((value) => {
        changed = change(value);
        return changed;
      }),
    ]);
    return changed;
  }

  /** The same as an operation for a larger transaction. */
  updateOp(change: (value: T) => T): StoreOp {
    return [
      this.#key(),
      (text) => {
        const value = this.#fromText(text);
        const changed = change(value);
        return changed === value ? text : this.#toText(changed);
      },
    ];
  }

  #fromText(text: string | undefined): T {
    if (text === undefined) return this.#empty;
    if (this.#known?.text !== text) {
      this.#known = { text, value: this.#decode(decodeJSON(text)) ?? this.#empty };
    }
    return this.#known.value;
  }

  #toText(value: T): string | undefined {
    const text = JSON.stringify(this.#encode(value)) as string | undefined;
    if (text !== undefined) this.#known = { text, value };
    return text;
  }
}

/**
 * Reads two values that are written in one transaction, so that they belong together. Two separate reads
 * might give one from memory and the other as a later transaction has left it.
 */
export async function readTogether<A, B>(one: Stored<A>, other: Stored<B>): Promise<[A, B]> {
  const [first, second] = [one.read(), other.read()];
  const values = await Promise.all([first, second]);
  const isCurrent = one.read() === first && other.read() === second;
  return isCurrent ? values : readTogether(one, other);
}

/**
 * Reads values of one kind, each under a key of its own. They stay in memory until they are changed, so that
 * a record that is opened again isn't decoded again.
 */
export function storedByKey<T>(decode: (json: unknown) => T): (key: string) => Promise<T> {
  const read = new Map<string, Promise<T>>();
  onChanged((keys) => {
    for (const key of keys) read.delete(key);
  });
  return (key) => {
    const known = read.get(key);
    if (known) return known;
    const value = getKVs([key]).then(([text]) => decode(decodeJSON(text)));
    read.set(key, value);
    value.catch(() => read.delete(key));
    return value;
  };
}

/** A text that isn't JSON counts as absent. */
export function decodeJSON(text: string | undefined): unknown {
  if (!text) return undefined;
  try {
    return JSON.parse(text);
  } catch (error) {
    logError(error);
    return undefined;
  }
}

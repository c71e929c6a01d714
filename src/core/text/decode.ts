/**
 * Turns the server's loose values into types, once, where they come in: flags are sent as true or "true",
 * ids as numbers or texts, objects and lists as JSON text or not at all. A value that can't be read gives the
 * fallback; nothing here throws.
 */

/** An object as it was read from JSON, each field still unknown. */
export type Fields = Readonly<Record<string, unknown>>;

/** A flag that is left out, null or an empty text gives the fallback. */
export function flag(value: unknown, fallback = false): boolean {
  if (value === undefined || value === null || value === '') return fallback;
  return value === true || value === 'true' || value === 1 || value === '1';
}

export function text(value: unknown, fallback = ''): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value) : fallback;
}

/** Ids are texts inside, whatever they were on the wire; '' when there is none. */
export const id = (value: unknown): string => text(value);

/** The code that the server gives to data until they change; '' for none, which some servers send as 0. */
export function changeCode(value: unknown): string {
  const code = text(value);
  return code === '0' ? '' : code;
}

/** A whole number, also from a text that starts with one. */
export const integer = (value: unknown): number => Number.parseInt(text(value), 10) || 0;

/** A number with a fraction, such as hours or money; whatever isn't wholly a number gives the fallback. */
export function decimal(value: unknown, fallback = 0): number {
  const number = text(value).trim() === '' ? Number.NaN : Number(value);
  return Number.isFinite(number) ? number : fallback;
}

/** An object or a list may be sent as JSON text. */
function unwrap(value: unknown): unknown {
  if (typeof value !== 'string' || !/^\s*[[{]/.test(value)) return value;
  try {
    return JSON.parse(value);
  } catch {
    return undefined;
  }
}

/** The fields of an object; none when it is something else. */
export function record(value: unknown): Fields {
  const sent = unwrap(value);
  return typeof sent === 'object' && sent !== null && !Array.isArray(sent) ? (sent as Fields) : {};
}

/** The decoded fields on top of all that the server sent, so that storing the object again loses no field. */
export function overlay<T extends object>(fields: Fields, known: T): T {
  return { ...fields, ...known };
}

export function texts<K extends string>(fields: Fields, ...names: K[]) {
  return Object.fromEntries(names.map((name) => [name, text(fields[name])])) as Readonly<
    Record<K, string>
  >;
}

/**
 * The elements of a list as they were sent; undefined if there is no list. A list with one element may come as
 * that element alone. A null is no element.
 */
export function elementsOf(value: unknown): readonly unknown[] | undefined {
  const sent = unwrap(value);
  if (!Array.isArray(sent)) return Object.keys(record(sent)).length > 0 ? [sent] : undefined;
  const elements: readonly unknown[] = sent;
  return elements.includes(null) ? elements.filter((one) => one !== null) : elements;
}

/** Whether a list was sent, be it empty. A missing list must not be taken for an empty one. */
export const isList = (value: unknown): boolean => elementsOf(value) !== undefined;

/** The elements of a list, each decoded; none if there is no list. */
export function list<T>(value: unknown, decode: (element: unknown) => T): T[] {
  return (elementsOf(value) ?? []).map((element) => decode(element));
}

/** The elements of a list of texts or ids. One alone may come without the list. */
export function listOfTexts(value: unknown): string[] {
  const elements = elementsOf(value) ?? [value];
  return elements.map((element) => text(element)).filter((element) => element !== '');
}

/** A row of the many lists that the user chooses from. */
export interface Named {
  readonly id: string;
  readonly name: string;
}

export function named(value: unknown): Named {
  const row = record(value);
  return { id: id(row.id), name: text(row.name) };
}

/** The row above those that can be chosen. */
export const NO_CHOICE: Named = { id: '0', name: '-- Select --' };

/** False for a row without an id, or with 0: that id stands for "nothing chosen". */
export const canBeChosen = ({ id }: { readonly id: string }): boolean => Number(id) !== 0;

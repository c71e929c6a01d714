/**
 * How a record is named, here and in a request. One that the server knows goes by its id, one created on
 * this device by the placeholder that it was given here, which the server resolves.
 */
import { id, record, type Fields } from '../core/text/decode.ts';

export interface Identified {
  /** A placeholder until the server has the record. */
  readonly serviceRequestId: string;
  /** The placeholder under which a phone created it, '' for others. */
  readonly externalMapping: string;
  /** Its change code on the server; '' or '0' for none. */
  readonly fcode: string;
}

/** As the server names a record wherever it sends one. */
export function decodeIdentity(fields: Fields): Identified {
  return {
    serviceRequestId: id(fields['serviceRequestId']),
    externalMapping: placeholderIn(fields),
    fcode: id(fields['fcode']),
  };
}

/** The placeholder under which a phone created a record; whatever else the server sends, such as 0, is none. */
export function placeholderIn(fields: Fields): string {
  const mapping = id(fields['externalMapping']);
  return isPlaceholder(mapping) ? mapping : '';
}

/** How a request names a record. */
export interface Reference {
  /** The parameter that names it: `sr`. */
  readonly name: string;
  /** What it is to the server: `SERVICE_REQUEST`. */
  readonly objectType: string;
  /** The server's id or a placeholder. */
  readonly id: string;
}

/** Work orders, tasks, inspections, incidents: to the server each is a service request. */
export const serviceRequest = (id: string): Reference => ({
  name: 'sr',
  objectType: 'SERVICE_REQUEST',
  id,
});

export const equipmentReference = (id: string): Reference => ({
  name: 'equip_id',
  objectType: 'EQUIPMENT',
  id,
});

/** Names a new record until the server has given it a number; `marker` says to the server what it is. */
export function newPlaceholder(marker: `VANTRO${string}`): string {
  const numbers = [Math.random(), Math.random(), Math.random()];
  return `${marker}${numbers.join('x')}${marker}`;
}

/** Names a record before and after the server has given it its number: by the placeholder, if it had one. */
export function lastingId(record: Omit<Identified, 'fcode'>): string {
  return record.externalMapping || record.serviceRequestId;
}

/** Tells people which record was meant, whatever else is on screen by then: "Leak, #48201". */
export function withNumber(
  name: string,
  { serviceRequestId: id }: Pick<Identified, 'serviceRequestId'>,
) {
  return isPlaceholder(id) ? name : `${name}, #${id}`;
}

/** Where it is stored, and where it was before that: what was done with it then is about the same. */
export const keysOf = (key: (id: string) => string, record: Omit<Identified, 'fcode'>) =>
  [record.serviceRequestId, lastingId(record)].map(key);

/** A stored text that lists the record somewhere, without it. */
export function withoutLinks(text: string | undefined, id: string): string | undefined {
  if (!text?.includes(id)) return text;
  const isOther = (one: unknown) => record(one)['serviceRequestId'] !== id;
  return JSON.stringify(
    JSON.parse(text, (_, value: unknown) => (Array.isArray(value) ? value.filter(isOther) : value)),
  );
}

/** Whether a record is the one of this name: its number, or the placeholder that it had before. */
export function hasId(record: Omit<Identified, 'fcode'>, id: string): boolean {
  return [record.serviceRequestId, record.externalMapping].includes(id);
}

/** Those of answers have `AAA` at both ends, all others begin alike. */
export function isPlaceholder(id: string): boolean {
  return id.startsWith('VANTRO') || id.includes('AAA');
}

/** The parameters that name these records, the first one first. */
export function referenceParameters(...references: readonly Reference[]): Record<string, string> {
  const placeholders = references
    .filter(({ id }) => isPlaceholder(id))
    .map(({ name, objectType, id }) => ({ name, objectType, externalMapping: id }));
  return {
    ...Object.fromEntries(
      references.filter(({ id }) => !isPlaceholder(id)).map(({ name, id }) => [name, id]),
    ),
    ...(placeholders.length > 0 && { extMappingJSON: JSON.stringify(placeholders) }),
  };
}

/**
 * How records are named, on the device and in requests: by the server's id or, for a record created on a
 * phone, by a placeholder. The server resolves placeholders.
 */
import { changeCode, id, record, type Fields } from '../core/text/decode.ts';

export interface Identified {
  /** A placeholder until the server has the record. */
  readonly serviceRequestId: string;
  /** The placeholder under which a phone created it, '' for others. */
  readonly externalMapping: string;
  /** Its change code on the server; '' for none. */
  readonly fcode: string;
}

/** The fields that name a record, which are the same wherever the server sends one. */
export function decodeIdentity(fields: Fields): Identified {
  return {
    serviceRequestId: id(fields['serviceRequestId']),
    externalMapping: placeholderIn(fields),
    fcode: changeCode(fields['fcode']),
  };
}

/** The placeholder under which a phone created a record; '' for whatever else the server sends, such as 0. */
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

/** Names a new record until the server has given it a number; `marker` tells the server what kind it is. */
export function newPlaceholder(marker: `VANTRO${string}`): string {
  const numbers = [Math.random(), Math.random(), Math.random()];
  return `${marker}${numbers.join('x')}${marker}`;
}

/** An id that doesn't change when the server gives the record a number: the placeholder, if it had one. */
export function lastingId(record: Omit<Identified, 'fcode'>): string {
  return record.externalMapping || record.serviceRequestId;
}

/** Names a record in a message, which may be read when another one is on screen: "Leak, #48201". */
export function withNumber(
  name: string,
  { serviceRequestId: id }: Pick<Identified, 'serviceRequestId'>,
) {
  return isPlaceholder(id) ? name : `${name}, #${id}`;
}

/** The record's store key, and the one from before it had a number: changes can refer to either. */
export const keysOf = (key: (id: string) => string, record: Omit<Identified, 'fcode'>) =>
  [record.serviceRequestId, lastingId(record)].map(key);

/** A stored JSON text without the entries for this record in its lists. */
export function withoutLinks(text: string | undefined, id: string): string | undefined {
  if (!text?.includes(id)) return text;
  const isOther = (one: unknown) => record(one)['serviceRequestId'] !== id;
  return JSON.stringify(
    JSON.parse(text, (_, value: unknown) => (Array.isArray(value) ? value.filter(isOther) : value)),
  );
}

/** Whether this is the record's number, or the placeholder that it had before. */
export function hasId(record: Omit<Identified, 'fcode'>, id: string): boolean {
  return [record.serviceRequestId, record.externalMapping].includes(id);
}

/** Placeholders of answers have `AAA` at both ends, all others begin with `VANTRO`. */
export function isPlaceholder(id: string): boolean {
  return id.startsWith('VANTRO') || id.includes('AAA');
}

/** The parameters that name these records in a request. */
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

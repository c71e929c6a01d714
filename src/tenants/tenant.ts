/** A tenant of a building: the row in the roster and the tenant's data, as decoded from the server. */
import {
  decimal,
  flag,
  id,
  integer,
  list,
  named,
  record,
  text,
  texts,
  type Fields,
} from '../core/text/decode.ts';
import { decodeAttachment } from '../photos/attachment.ts';

export type Tenant = ReturnType<typeof decodeTenant>;
export type TenantOrder = ReturnType<typeof decodeOrder>;
export type Contact = ReturnType<typeof decodeContact>;
export type Note = ReturnType<typeof decodeNote>;
export type Lease = ReturnType<typeof decodeLease>;
export type Certificate = ReturnType<typeof decodeCertificate>;
export type TenantDocument = ReturnType<typeof decodeDocument>;

export function decodeTenant(value: unknown) {
  const fields = record(value);
  return {
    ...named(value),
    /** The id of the company: notes and photos are saved under it. */
    partyId: id(fields['partyId']),
    /** From -1 to 1, '' for a tenant who was never asked. */
    satRating: text(fields['satRating']),
    /** The server's number, and those that were made here since it was read. */
    workOrders: integer(fields['workOrders']) + list(fields['newOrders'], record).length,
    criticalWorkOrders: integer(fields['criticalWorkOrders']),
    criticalCois: integer(fields['criticalCois']),
    criticalLeases: integer(fields['criticalLeases']),
    ...texts(fields, 'suite', 'phone', 'street1', 'street2', 'city', 'state', 'zip'),
    selfInsured: flag(fields['selfInsured']),
  } as const;
}

export function decodeOrder(value: unknown) {
  const fields = record(value);
  return {
    serviceRequestId: id(fields['serviceRequestId']),
    ...texts(fields, 'categoryIssue', 'assignedTo', 'dateCreated'),
    /** Whether it is critical. */
    alert: flag(fields['alert']),
  } as const;
}

export function decodeContact(value: unknown) {
  const fields = record(value);
  return {
    id: id(fields['id']),
    ...texts(fields, 'nameFirst', 'nameLast', 'title', 'phoneOffice', 'phoneMobile', 'altPhone'),
    /** The e-mail address, and where in the building they are; `iol` is a place in the suite. */
    ...texts(fields, 'email', 'floor', 'suite', 'iol', 'photoUrl'),
    photoUrlFcode: id(fields['photoUrlFcode']),
  } as const;
}

export function decodeNote(value: unknown) {
  const fields = record(value);
  return {
    ...texts(fields, 'createdBy', 'dateCreated', 'details'),
    /** When it was written on this device, in milliseconds since 1970; 0 for notes from the server. */
    tz: decimal(fields['tz']),
  } as const;
}

/** What leases and certificates have in common. */
const paper = (fields: Fields) => ({
  ...texts(fields, 'title', 'status'),
  /** Whether it is critical. */
  alert: flag(fields['alert']),
});

export function decodeLease(value: unknown) {
  const fields = record(value);
  return {
    ...paper(fields),
    /** Dates are such as 08/31/2016. */
    ...texts(fields, 'dateStart', 'dateEnd', 'annualRent'),
    documents: list(fields['documents'], decodeAttachment),
  } as const;
}

/** A certificate of insurance. */
export function decodeCertificate(value: unknown) {
  const fields = record(value);
  return {
    ...paper(fields),
    coverages: list(fields['coverages'], (coverage) =>
      texts(record(coverage), 'name', 'expires', 'amount'),
    ),
  } as const;
}

export function decodeDocument(value: unknown) {
  return { ...decodeAttachment(value), createdBy: text(record(value)['createdBy']) } as const;
}

export type Satisfaction = 'unrated' | 'low' | 'middle' | 'high';

export function satisfactionOf({ satRating }: Pick<Tenant, 'satRating'>): Satisfaction {
  const rating = decimal(satRating, Number.NaN);
  if (!(Math.abs(rating) <= 1)) return 'unrated';
  if (rating <= -0.5) return 'low';
  return rating < 0.5 ? 'middle' : 'high';
}

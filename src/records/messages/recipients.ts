/** Who can get a message about a record: the people of its building, and the record's own contact. */
import type { Building } from '../../buildings/building.ts';
import { byName, sortedByName } from '../../core/text/by-name.ts';
import { flag, id, texts, type Fields, type Named } from '../../core/text/decode.ts';
import type { Editable } from '../save.ts';

export interface Recipient extends Named {
  /** "employee", "vendor", "tenant" or another. */
  readonly type: string;
}

/** The contact of a record: these fields have the same names on every kind of record. */
export function contactIn(fields: Fields) {
  return {
    ...texts(
      fields,
      'contact',
      /** "employee" for somebody of the organization. */
      'contactType',
    ),
    contactId: id(fields['contactId']),
    isContactMessageable: flag(fields['isContactMessageable']),
  } as const;
}

export type WithContact = Editable & ReturnType<typeof contactIn>;

const OUTSIDE = ['Occupant', 'Contact', 'Submitter'];

/** By name. */
export function recipientsOf(
  building: Building | undefined,
  { contactId, contact, contactType, isContactMessageable }: WithContact,
): readonly Recipient[] {
  const known = sortedByName(building?.assignees ?? []);
  const people: Recipient[] = known.filter((one) => one.isMessageable);
  // Whoever reports an incident is mostly a colleague.
  const isThere = people.some(({ id }) => id === contactId);
  if (OUTSIDE.includes(contactType) && isContactMessageable && !isThere) {
    people.push({ id: contactId, name: contact, type: 'tenant' });
  }
  return people.filter(({ id }) => Number(id) > 0).toSorted(byName);
}

interface Filter {
  /** '' for all. */
  readonly type: string;
  readonly name: string;
}

export function filterRecipients(
  people: readonly Recipient[],
  { type, name }: Filter,
): readonly Recipient[] {
  const part = name.trim().toLowerCase();
  return people.filter(
    (one) => (!type || one.type === type) && one.name.toLowerCase().includes(part),
  );
}

/** The first letter of a name, as a capital without an accent. */
export function letterOf({ name }: Named): string {
  return name.trim().normalize('NFD').charAt(0).toUpperCase();
}

/** The parts between blanks, commas, semicolons and bars, without the quotes around them. */
export function addressesIn(text: string): readonly string[] {
  const parts = text.split(/[\s,;|]+/);
  return parts
    .map((part) => part.replace(/^'+|'+$/g, '').replace(/^"(.*)"$/, '$1'))
    .filter(Boolean);
}

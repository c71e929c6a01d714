/** The organization's own people, its vendors, and those who can log in. */
import { FIRST_NAMES, LAST_NAMES, VENDORS } from './names.ts';
import type { Random } from './random.ts';
import type { Party, User } from './records.ts';

/** Numbers that begin with 555-01 belong to nobody. */
function makePhone(random: Random): string {
  // Both bounds are included and 99 is the highest, so two digits are enough: 7 becomes 555-0107.
  // There are just a hundred such numbers, and two people may share one.
  return `(503) 555-01${String(random.between(0, 99)).padStart(2, '0')}`;
}

/**
 * Takes three numbers from the series: first name, last name, phone. The caller has to see to it
 * that the id is unique.
 */
export function makePerson(id: number, random: Random): Party {
  return {
    id,
    name: `${random.pick(FIRST_NAMES)} ${random.pick(LAST_NAMES)}`,
    phone: makePhone(random),
  };
}

/**
 * Each account starts with it, but holds its own copy that can be changed.
 */
const PASSWORD = 'demo';

export interface People {
  readonly users: readonly User[];
  /** Whom a work order can be assigned to: the users, their colleagues and the vendors. */
  readonly assignees: readonly Party[];
}

/**
 * Accounts, colleagues and vendors draw from one series in this order, so one more draw early on
 * changes everybody after it.
 */
export function makePeople(random: Random): People {
  // The person's id is derived from the user's: 501 becomes 7501, below the colleagues, who start
  // at 7600. Without a vendor, the key is left out altogether.
  const account = (
    id: number,
    login: string,
    name: string,
    rights: { canAssign?: boolean; onDemand?: boolean; vendor?: string } = {},
  ): User => ({
    id,
    login,
    password: PASSWORD,
    party: {
      id: 7000 + id,
      name,
      phone: makePhone(random),
      ...(rights.vendor === undefined ? {} : { vendor: rights.vendor }),
    },
    canAssign: rights.canAssign ?? false,
    onDemand: rights.onDemand ?? false,
    hasGeolocationAgreement: false,
    timeCard: new Map(),
  });
  const users = [
    account(501, 'tech@example.com', 'Marcus Hale'),
    account(502, 'manager@example.com', 'Diane Whitaker', { canAssign: true }),
    account(503, 'vendor@example.com', 'Luis Ortega', { vendor: 'Northwest Mechanical' }),
    account(504, 'ondemand@example.com', 'Priya Nair', { onDemand: true }),
  ];
  const colleagues = Array.from({ length: 10 }, (_, index) => makePerson(7600 + index, random));
  // The company itself can be assigned work, beside its employee who logs in. Both carry the same
  // vendor name; isCompany tells them apart.
  const vendors = VENDORS.map((vendor, index) => ({
    id: 7800 + index,
    name: vendor,
    phone: makePhone(random),
    vendor,
    isCompany: true,
  }));
  // These are the very party objects of the users, not copies: writeMessages finds a user's work
  // orders by comparing them with ===.
  return { users, assignees: [...users.map(({ party }) => party), ...colleagues, ...vendors] };
}

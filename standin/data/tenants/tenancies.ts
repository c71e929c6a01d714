/** The leases, certificates, notes and satisfaction of a tenant. The same tenant always gets the same. */
import { createRandom } from '../random.ts';
import type { Tenant, TenantNote } from '../records.ts';

const DAY = 24 * 60 * 60_000;

interface Coverage {
  readonly name: string;
  /**
   * In milliseconds, like all times here. General liability may have run out up to 20 days ago;
   * property has at least 30 days left.
   */
  readonly expires: number;
  readonly amount: number;
}

export interface Certificate {
  readonly title: string;
  readonly coverages: readonly Coverage[];
}

export interface Lease {
  readonly title: string;
  readonly start: number;
  readonly end: number;
  /**
   * In whole thousands, from 24,000 to 240,000.
   */
  readonly annualRent: number;
}

export interface Tenancy {
  /** From -1 to 1; undefined for a tenant who was never asked. */
  readonly satisfaction: number | undefined;
  readonly isSelfInsured: boolean;
  readonly certificates: readonly Certificate[];
  readonly leases: readonly Lease[];
  readonly notes: readonly TenantNote[];
}

/**
 * A tenant gets one of these at most, in about half of the cases.
 */
const NOTES = [
  'Asked for two more parking spaces from next quarter on.',
  'Renewal was discussed. They like the building and want new carpet.',
  'Prefers that we call the office manager before anybody comes up.',
  'Complained about the elevators again, promised an answer this week.',
];

/**
 * The id is the seed, so nothing needs to be stored, but dates are counted from now and move along
 * with it. The draws depend on their order: a tenant without satisfaction skips one, and a new
 * draw in the middle would change all that follow. The tenant's own notes come first and the made
 * one last, without sorting by date; the result is a new list, so the tenant's stays as it is.
 */
export function tenancyOf({ id, suites, notes }: Tenant, now: number): Tenancy {
  const random = createRandom(id);
  const inDays = (days: number) => now + days * DAY;
  return {
    satisfaction: random.chance(0.8) ? random.between(-10, 10) / 10 : undefined,
    isSelfInsured: id % 13 === 0,
    certificates: [
      {
        title: 'Certificate of Insurance',
        coverages: [
          { name: 'General Liability', expires: inDays(random.between(-20, 360)), amount: 1e6 },
          { name: 'Property', expires: inDays(random.between(30, 360)), amount: 500_000 },
        ],
      },
    ],
    leases: suites.map(({ name }) => {
      // No lease has ended or is yet to begin: the end is at most 1800 days ahead and the start
      // 1825 days before it, so even the latest one began 25 days ago.
      const end = inDays(random.between(20, 1800));
      return {
        title: `Suite ${name}`,
        start: end - 5 * 365 * DAY,
        end,
        annualRent: random.between(24, 240) * 1000,
      };
    }),
    notes: [
      ...notes,
      ...(random.chance(0.5)
        ? [
            {
              details: random.pick(NOTES),
              at: inDays(-random.between(3, 90)),
              by: 'Diane Whitaker',
            },
          ]
        : []),
    ],
  };
}

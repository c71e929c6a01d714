/** How long a lease or a certificate is still valid, and amounts of money, both in few characters. */
import { CONST } from '../../core/constants.ts';
import { parseDate } from '../../core/text/dates.ts';
import type { Certificate } from '../tenant.ts';

/** The whole days from now until a date such as 08/31/2016; undefined if it isn't a date. */
export function daysUntil(day: string, now: number): number | undefined {
  const at = parseDate(day);
  // Rounded, since a day may have 23 or 25 hours.
  return at && Math.round((at.getTime() - new Date(now).setHours(0, 0, 0, 0)) / CONST.ONE_DAY);
}

interface Expiry {
  /** Such as +3 MONTHS. */
  readonly label: string;
  readonly isPast: boolean;
}

/** Undefined without a valid date. */
export function getExpireDate(dateEnd: string, now: number): Expiry | undefined {
  const days = daysUntil(dateEnd, now);
  if (days === undefined) return undefined;
  const isPast = days < 0;
  if (days === 0) return { label: 'TODAY', isPast };
  return { label: (isPast ? '-' : '+') + interval(Math.abs(days)), isPast };
}

function interval(days: number): string {
  if (days < 31) return `${days} DAYS`;
  return days < 365 ? `${Math.trunc(days / 31)} MONTHS` : `${Math.trunc(days / 365)} YEAR`;
}

/** The date on which the last coverage expires; '' if none has a date. */
export function endOf({ coverages }: Certificate): string {
  const ends = coverages.flatMap(({ expires }) => {
    const days = daysUntil(expires, 0);
    return days === undefined ? [] : { expires, days };
  });
  return ends.toSorted((one, other) => other.days - one.days)[0]?.expires ?? '';
}

/** Such as 12.3M. A text that isn't a number is returned as it is. */
export function formatMoney(amount: string): string {
  const value = Number(amount);
  if (value >= 1e6) return `${Math.trunc(value / 1e5) / 10}M`;
  if (value >= 1000) return `${Math.trunc(value / 100) / 10}K`;
  return amount;
}

/** What employees can report time as, and the time cards that they have filled in so far. */
import type { Random } from './random.ts';
import type { TimeCardDay, TimeType } from './records.ts';

const type = (id: number, code: string, name: string, more: Partial<TimeType> = {}): TimeType => ({
  id,
  code,
  name,
  isActive: true,
  requireComment: false,
  ...more,
});

const REGULAR = type(21, 'REG', 'Regular');
const OVERTIME = type(22, 'OT', 'Overtime', { requireComment: true });

/** Offered on every day. */
export const DEFAULT_TIME_TYPES = [
  REGULAR,
  OVERTIME,
  type(23, 'CALL', 'On Call'),
  type(24, 'TRVL', 'Travel', { isActive: false }),
];
export const OTHER_TIME_TYPES = [
  type(31, 'VAC', 'Vacation'),
  type(32, 'SICK', 'Sick Leave'),
  type(33, 'TRN', 'Training', { requireComment: true }),
  type(34, 'JURY', 'Jury Duty'),
  type(35, 'BRV', 'Bereavement'),
  type(36, 'SNOW', 'Snow Day', { isActive: false }),
];
export const TIME_TYPES = [...DEFAULT_TIME_TYPES, ...OTHER_TIME_TYPES];

/** 0 is Sunday. */
export const START_DAY = 1;
/** Weeks up to the last one, which the approver has sent back. */
const APPROVED_WEEKS = 4;
const REASON = 'Please say where the overtime was needed.';

export function dateOf(day: Date): string {
  const parts = [day.getFullYear(), day.getMonth() + 1, day.getDate()];
  return parts.map((part) => String(part).padStart(2, '0')).join('-');
}

/** Some approved weeks, one sent back, and this week up to yesterday. */
export function fillTimeCard(card: Map<string, TimeCardDay>, now: number, random: Random): void {
  const today = new Date(now);
  const weekday = (today.getDay() - START_DAY + 7) % 7;
  for (let back = weekday + 7 * (APPROVED_WEEKS + 1); back > 0; back -= 1) {
    const day = new Date(today.getFullYear(), today.getMonth(), today.getDate() - back);
    if (day.getDay() === 0 || day.getDay() === 6) continue;
    const isThisWeek = back <= weekday;
    const isLastWeek = !isThisWeek && back <= weekday + 7;
    const entries = [{ type: REGULAR, hours: 8, comment: '' }];
    if (random.chance(0.2)) entries.push({ type: OVERTIME, hours: 1.5, comment: 'Boiler' });
    card.set(dateOf(day), {
      date: dateOf(day),
      entries,
      status: isThisWeek ? '' : isLastWeek ? 'rejected' : 'approved_and_locked',
      reason: isLastWeek ? REASON : '',
      code: 0,
    });
  }
}

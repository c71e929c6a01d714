/** Whether each week was approved or rejected. */
import { formatDateQor } from '../core/text/dates.ts';
import type { TimeCard, TimeEntry } from './time-card.ts';
import type { Week } from './weeks.ts';

export interface Verdict {
  /** Whether it was submitted and not rejected: then nothing can be changed. */
  readonly isLocked: boolean;
  /** The server's word for it, '' for none. */
  readonly status: string;
  /** Why it was rejected. */
  readonly reason: string;
  /** Whether any entry was rejected. */
  readonly isRejected: boolean;
}

export const OPEN: Verdict = { isLocked: false, status: '', reason: '', isRejected: false };

const REJECTED = 'rejected';
const DECISIVE = ['', 'submitted', 'approved', 'approved_and_locked', REJECTED];

/**
 * The verdicts of the weeks in this time card; all others are open. If the days of a week differ, the last
 * one in the server's order decides.
 */
export function judge(card: TimeCard, weeks: readonly Week[]): ReadonlyMap<Week, Verdict> {
  const weekOf = new Map(
    weeks.flatMap((week) =>
      week.days.flatMap((day) => (day ? [[formatDateQor(day), week] as const] : [])),
    ),
  );
  const verdicts = new Map<Week, Verdict>();
  for (const { date, list } of card) {
    const week = weekOf.get(date);
    if (!week) continue;
    const before = verdicts.get(week) ?? OPEN;
    const decisive = list.find((entry) => entry.is_submitted && DECISIVE.includes(wordOf(entry)));
    verdicts.set(week, {
      isLocked: decisive ? wordOf(decisive) !== REJECTED : before.isLocked,
      status: decisive?.status ?? before.status,
      reason: decisive?.reason ?? before.reason,
      isRejected: before.isRejected || list.some((entry) => wordOf(entry) === REJECTED),
    });
  }
  return verdicts;
}

const wordOf = ({ status }: TimeEntry) => status.toLowerCase();

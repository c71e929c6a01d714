/** What the approver says of each week. */
import { formatDateQor } from '../core/text/dates.ts';
import type { TimeCard, TimeEntry } from './time-card.ts';
import type { Week } from './weeks.ts';

export interface Verdict {
  /** It is submitted and was not sent back: nothing can be changed. */
  readonly isLocked: boolean;
  /** As the server has it, '' for none. */
  readonly status: string;
  /** Why it was rejected. */
  readonly reason: string;
  /** Something in it has been sent back. */
  readonly isRejected: boolean;
}

export const OPEN: Verdict = { isLocked: false, status: '', reason: '', isRejected: false };

const REJECTED = 'rejected';
const DECISIVE = ['', 'submitted', 'approved', 'approved_and_locked', REJECTED];

/** Weeks without one are open. Of several days the last one that the server names decides. */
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

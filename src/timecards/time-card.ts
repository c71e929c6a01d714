/** An employee's time card: what they have reported, day by day. */
import { decimal, flag, id, isList, list, record, text } from '../core/text/decode.ts';

export interface TimeEntry {
  /** The id of its time type. */
  readonly id: string;
  readonly code: string;
  readonly name: string;
  /** Decimal hours. */
  readonly hours: number;
  readonly note: string;
  readonly is_submitted: boolean;
  /** "submitted", "approved", "approved_and_locked" or "rejected"; '' for none. */
  readonly status: string;
  /** Why it was rejected. */
  readonly reason: string;
}

export interface TimeCardDay {
  /** Such as 2024-03-04. */
  readonly date: string;
  readonly list: readonly TimeEntry[];
}

/** The days in the server's order. If there are several for one date, the first is edited, but all count. */
export type TimeCard = readonly TimeCardDay[];

/** Undefined if the reply has no time card. */
export function decodeTimeCard(reply: unknown): TimeCard | undefined {
  const { listTimeCards } = record(reply);
  return isList(listTimeCards) ? list(listTimeCards, decodeDay) : undefined;
}

export function dayOn(card: TimeCard, date: string): TimeCardDay | undefined {
  return card.find((day) => day.date === date);
}

/** Replaces the days of these dates. Days that the card doesn't have yet come last. */
export function withDays(card: TimeCard, changed: readonly TimeCardDay[]): TimeCard {
  const all = [...card];
  for (const day of changed) {
    const index = all.findIndex(({ date }) => date === day.date);
    all.splice(index < 0 ? all.length : index, 1, day);
  }
  return all;
}

export function decodeDay(value: unknown): TimeCardDay {
  const fields = record(value);
  return { date: text(fields['date']), list: list(fields['list'], decodeEntry) };
}

function decodeEntry(value: unknown): TimeEntry {
  const fields = record(value);
  return {
    ...fields,
    id: id(fields['id']),
    code: text(fields['code']),
    name: text(fields['name']),
    hours: decimal(fields['hours']),
    note: text(fields['note']),
    is_submitted: flag(fields['is_submitted']),
    status: text(fields['status']),
    reason: text(fields['reason']),
  };
}

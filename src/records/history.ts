/** The history of a record as the server has it, newest first. Each pending change adds an entry on top. */
import { dateToQor } from '../core/text/dates.ts';
import { decimal, flag, record, text } from '../core/text/decode.ts';
import { getPMO } from '../core/session/session.ts';

export interface HistoryEntry {
  readonly details: string;
  readonly notifications: string;
  readonly dateCreated: string;
  readonly createdBy: string;
  /** Added on this device. The server's next copy of the record replaces it. */
  readonly isPending: boolean;
  /** The time of a pending change, the same as in its call; 0 for the server's entries. */
  readonly tz: number;
}

export function decodeHistoryEntry(value: unknown): HistoryEntry {
  const fields = record(value);
  return {
    ...fields,
    details: text(fields['details']),
    notifications: text(fields['notifications']),
    dateCreated: text(fields['dateCreated']),
    createdBy: text(fields['createdBy']),
    isPending: flag(fields['isPending']),
    tz: decimal(fields['tz']),
  };
}

export function pendingEntry(details: string, at: Date): HistoryEntry {
  return {
    details,
    notifications: '',
    dateCreated: dateToQor(at),
    createdBy: getPMO().username,
    isPending: true,
    tz: at.getTime(),
  };
}

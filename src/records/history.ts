/** What happened to a record, the newest first. The server tells it; a change that waits puts its own line on top. */
import { dateToQor } from '../core/text/dates.ts';
import { decimal, flag, record, text } from '../core/text/decode.ts';
import { getPMO } from '../core/session/session.ts';

export interface HistoryEntry {
  readonly details: string;
  readonly notifications: string;
  readonly dateCreated: string;
  readonly createdBy: string;
  /** Not told by the server yet; the next copy of the record from there replaces it. */
  readonly isPending: boolean;
  /** When the user made a pending change, as its write says it; 0 for what the server tells. */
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

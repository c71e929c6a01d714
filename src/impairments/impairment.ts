/**
 * An impairment: a system of a building that is out of service for a time. Decodes the record and its row in
 * the list. Fields that are not named here are kept as they came.
 */
import { dateToQor } from '../core/text/dates.ts';
import { flag, id, integer, list, overlay, record, text, texts } from '../core/text/decode.ts';
import { decodeHistoryEntry } from '../records/history.ts';
import { decodeIdentity } from '../records/reference.ts';

export type ImpairmentRow = ReturnType<typeof decodeRow>;
export type Impairment = ReturnType<typeof decodeImpairment>;

export function decodeRow(value: unknown) {
  const fields = record(value);
  return {
    ...decodeIdentity(fields),
    ...texts(
      fields,
      'siteName',
      'startDate',
      'estimatedDateRestored',
      'status',
      'impairmentTypeName',
    ),
    /** The building's id. */
    site: id(fields['site']),
    /** The assignee's id; compare it with the session's `lprty`. */
    assignToId: id(fields['assignToId']),
    impairmentTypeId: id(fields['impairmentTypeId']),
  } as const;
}

export function decodeImpairment(value: unknown) {
  const fields = record(value);
  const row = decodeRow(fields);
  const linkedTaskId = id(fields['linkedTaskId']);
  return overlay(fields, {
    ...row,
    /** The id in calls that change it; everywhere else it is `serviceRequestId`. */
    id: id(fields['id']) || row.serviceRequestId,
    buildingId: row.site,
    ...texts(
      fields,
      'siteAdrress',
      'dateRestored',
      'description',
      'impairedSystem',
      'assignToName',
      'linkedTaskName',
    ),
    durationHours: integer(fields['durationHours']),
    durationMinutes: integer(fields['durationMinutes']),
    isRestored: flag(fields['isRestored']),
    /** The linked PM task, '' for none. */
    linkedTaskId: linkedTaskId === '0' ? '' : linkedTaskId,
    comments: list(fields['comments'], decodeHistoryEntry),
    history: list(fields['history'], decodeHistoryEntry),
  } as const);
}

/** A scheduled impairment can be restored, but not yet extended. */
export function mayRestore({ status }: Impairment): boolean {
  return ['Open', 'Overdue', 'Scheduled', 'Extended'].includes(status);
}

export function mayExtend({ status }: ImpairmentRow): boolean {
  return ['Open', 'Overdue', 'Extended'].includes(status);
}

/** A time in the server's format. */
export const momentText = (at: number) => dateToQor(new Date(at)).replace(/\.0$/, '');

/** Such as 8:05. */
export const sayDuration = (minutes: number) =>
  `${Math.floor(minutes / 60)}:${text(minutes % 60).padStart(2, '0')}`;

export const durationOf = ({ durationHours, durationMinutes }: Impairment) =>
  durationHours * 60 + durationMinutes;

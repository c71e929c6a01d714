/**
 * A system of a building that is out of service for a time, and the short row of it that the list
 * keeps. The fields named here are clean; all others that the server sent stay on the record as they came.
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
    /** The building. */
    site: id(fields['site']),
    /** The assignee's party. */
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
    /** Names it in its changes; `serviceRequestId` names it everywhere else. */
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
    /** The PM task that it goes with, '' for none. */
    linkedTaskId: linkedTaskId === '0' ? '' : linkedTaskId,
    comments: list(fields['comments'], decodeHistoryEntry),
    history: list(fields['history'], decodeHistoryEntry),
  } as const);
}

/** Those that are over, or not yet begun, can't be extended; what is restored is restored. */
export function mayRestore({ status }: Impairment): boolean {
  return ['Open', 'Overdue', 'Scheduled', 'Extended'].includes(status);
}

export function mayExtend({ status }: ImpairmentRow): boolean {
  return ['Open', 'Overdue', 'Extended'].includes(status);
}

/** As the server writes times. */
export const momentText = (at: number) => dateToQor(new Date(at)).replace(/\.0$/, '');

/** Such as 8:05. */
export const sayDuration = (minutes: number) =>
  `${Math.floor(minutes / 60)}:${text(minutes % 60).padStart(2, '0')}`;

export const durationOf = ({ durationHours, durationMinutes }: Impairment) =>
  durationHours * 60 + durationMinutes;

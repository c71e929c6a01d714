/**
 * What has happened in a building, with all who were involved, and the short row of it that the list
 * keeps. The fields named here are clean; all others that the server sent stay on the record as they came.
 */
import { flag, id, list, named, overlay, record, text, texts } from '../core/text/decode.ts';
import { decodeQuestion } from '../forms/custom-questions.ts';
import { decodeHistoryEntry } from '../records/history.ts';
import { contactIn } from '../records/messages/recipients.ts';
import { decodeIdentity } from '../records/reference.ts';

export type IncidentRow = ReturnType<typeof decodeRow>;
export type Incident = ReturnType<typeof decodeIncident>;

/** A person, an auto or an item, its fields by the server's names. */
export type Entry = Readonly<Record<string, string>>;

export function decodeRow(value: unknown) {
  const fields = record(value);
  return {
    ...decodeIdentity(fields),
    ...texts(fields, 'incidentType', 'buildingName', 'floor', 'location', 'dateOccurred'),
    buildingId: id(fields['buildingId']),
    /** It is critical. */
    alert: flag(fields['alert']),
  } as const;
}

export function decodeIncident(value: unknown) {
  const fields = record(value);
  return overlay(fields, {
    ...decodeRow(fields),
    ...contactIn(fields),
    ...texts(
      fields,
      'caseNumber',
      'supervisor',
      'reportingOfficer',
      'policeFile',
      /** '' while it is not reported. */
      'dateReported',
      'narrative',
    ),
    reportedToPolice: flag(fields['reportedToPolice']),
    insuranceCarrierNotified: flag(fields['insuranceCarrierNotified']),
    status: id(fields['status']),
    statuses: list(fields['statuses'], named),
    label: id(fields['label']),
    labels: list(fields['labels'], named),
    questions: list(fields['questions'], decodeQuestion),
    history: list(fields['history'], decodeHistoryEntry),
    documents: list(fields['documents'], record),
    // Undefined where incidents of its type have none.
    emergencyServices: fields['emergencyServices'] ? entry(fields['emergencyServices']) : undefined,
    persons: entries(fields['persons']),
    autos: entries(fields['autos']),
    items: entries(fields['items']),
  } as const);
}

const entries = (value: unknown): readonly Entry[] | undefined =>
  value ? list(value, entry) : undefined;

function entry(value: unknown): Entry {
  const fields = Object.entries(record(value)).map(([name, one]) => [name, text(one)]);
  return Object.fromEntries(fields) as Entry;
}

/**
 * An incident in a building, with the persons and things that were involved. Decodes the record and its row
 * in the list. Fields that are not named here are kept as they came.
 */
import { flag, id, list, named, overlay, record, text, texts } from '../core/text/decode.ts';
import { decodeQuestion } from '../forms/custom-questions.ts';
import { decodeHistoryEntry } from '../records/history.ts';
import { contactIn } from '../records/messages/recipients.ts';
import { decodeIdentity } from '../records/reference.ts';

export type IncidentRow = ReturnType<typeof decodeRow>;
export type Incident = ReturnType<typeof decodeIncident>;

/** A person, an auto or an item. The fields have the server's names. */
export type Entry = Readonly<Record<string, string>>;

export function decodeRow(value: unknown) {
  const fields = record(value);
  return {
    ...decodeIdentity(fields),
    ...texts(fields, 'incidentType', 'buildingName', 'floor', 'location', 'dateOccurred'),
    buildingId: id(fields['buildingId']),
    /** Whether it is critical. */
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
      /** '' if it wasn't reported yet. */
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
    // Undefined for types of incidents without this section.
    emergencyServices: fields['emergencyServices']
      ? decodeServices(fields['emergencyServices'])
      : undefined,
    persons: entries(fields['persons']),
    autos: entries(fields['autos']),
    items: entries(fields['items']),
  } as const);
}

const SERVICES = [
  'emrgPolice',
  'emrgFire',
  'emrgAmbulance',
  'emrgPerson',
  'emrgOther',
  'emrgTime',
  'emrgArrival',
  'emrgDeparture',
] as const;

/** The server may leave out empty ones. All are there, since they are compared when one is saved. */
export const decodeServices = (value: unknown): Entry => ({
  ...entry(value),
  ...texts(record(value), ...SERVICES),
});

const entries = (value: unknown): readonly Entry[] | undefined =>
  value ? list(value, entry) : undefined;

function entry(value: unknown): Entry {
  const fields = Object.entries(record(value)).map(([name, one]) => [name, text(one)]);
  return Object.fromEntries(fields) as Entry;
}

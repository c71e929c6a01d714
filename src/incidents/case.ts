/** The questions about the case itself, for new and existing incidents, and their parameters. */
import { getPMO } from '../core/session/session.ts';
import { sayDayAndTime } from '../core/text/dates.ts';
import { text, type Named } from '../core/text/decode.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { isEmpty, TICKED, type Answers, type Question } from '../forms/question.ts';
import { questionsFor, type Field } from './fields.ts';
import type { Incident } from './incident.ts';

/** In characters. */
const LONGEST = 100;

const FIELDS = [
  {
    name: 'floor',
    id: 'txtFloorInc',
    label: 'FLOOR',
    longest: LONGEST,
    missing: STRINGS.ENTER_FLOOR,
  },
  {
    name: 'location',
    id: 'txtLocationInc',
    label: 'LOCATION',
    longest: LONGEST,
    missing: STRINGS.ENTER_LOCATION,
  },
  { name: 'caseNumber', id: 'txtCaseNumberInc', label: 'CASE NUMBER' },
  { name: 'supervisor', id: 'txtSupervisorInc', label: 'SUPERVISOR' },
  { name: 'reportingOfficer', id: 'txtReportingOfficerInc', label: 'REPORTING OFFICER' },
  { name: 'policeFile', id: 'txtPoliceFileInc', label: 'POLICE FILE' },
  { name: 'reportedToPolice', id: 'chkReportedInc', label: 'REPORTED TO POLICE', kind: 'tick' },
  {
    name: 'insuranceCarrierNotified',
    id: 'chkCarrierNotifiedInc',
    label: 'INSURANCE CARRIER NOTIFIED',
    kind: 'tick',
  },
  { name: 'alert', id: 'chkAlertInc', label: 'CRITICAL', kind: 'tick' },
] as const satisfies readonly Field[];

type Case = Pick<Incident, (typeof FIELDS)[number]['name']>;

/** `ending` is added to the ids of the fields, to tell the form of a new incident from others. */
export function caseQuestions(known: Partial<Case> = {}, ending = ''): readonly Question[] {
  const values = FIELDS.map(({ name }) => [
    name,
    known[name] === true ? TICKED[0]! : text(known[name]),
  ]);
  return questionsFor(
    FIELDS.map((field) => ({
      ...field,
      id: field.id + ending,
      label: field.name === 'floor' ? getPMO().referToFloorAs.toUpperCase() : field.label,
    })),
    Object.fromEntries(values) as Record<string, string>,
  );
}

export function caseIn(answers: Answers): Case {
  const textOf = (name: keyof Case) => answers[name]?.[0] ?? '';
  const isTicked = (name: keyof Case) => !isEmpty(answers[name] ?? []);
  return {
    floor: textOf('floor').trim(),
    location: textOf('location').trim(),
    caseNumber: textOf('caseNumber'),
    supervisor: textOf('supervisor'),
    reportingOfficer: textOf('reportingOfficer'),
    policeFile: textOf('policeFile'),
    reportedToPolice: isTicked('reportedToPolice'),
    insuranceCarrierNotified: isTicked('insuranceCarrierNotified'),
    alert: isTicked('alert'),
  };
}

/** `narrative` is the text to add. Without a type, the incident keeps the one that it has. */
export function caseParameters(incident: Incident, type: Named | undefined, narrative: string) {
  return {
    ...(type && { id_issue: type.id }),
    FV_DATE_OCCURRED: sayDayAndTime(incident.dateOccurred),
    qormlf: incident.floor,
    qormlt: incident.location,
    FV_CASE_NUMBER: incident.caseNumber,
    FV_SUPERVISOR: incident.supervisor,
    FV_OFFICER: incident.reportingOfficer,
    FV_DATE_REPORTED: sayDayAndTime(incident.dateReported),
    FV_POLICE_FILE: incident.policeFile,
    prm_details: narrative,
    ...(incident.reportedToPolice && { FV_POLICE: 'true' }),
    ...(incident.insuranceCarrierNotified && { FV_INSURANCE_CARRIER: 'true' }),
    ...(incident.alert && { prm_alert: 'true' }),
  };
}

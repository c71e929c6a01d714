/** The form of a new incident, with its defaults, and the record that is created from it. */
import type { Summary } from '../../buildings/buildings.ts';
import { sayNoTypes } from '../../buildings/no-types.ts';
import { addition } from '../../core/queue/touched-parts.ts';
import type { Session } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { byName } from '../../core/text/by-name.ts';
import { dateToQor } from '../../core/text/dates.ts';
import { questionsOf } from '../../forms/custom-questions.ts';
import type { Answers } from '../../forms/question.ts';
import { attach, propose, type Template } from '../../forms/templates.ts';
import type { Fault } from '../../kit/controls/fault.ts';
import type { Begun } from '../../kit/new-draft.ts';
import type { EnteredPhoto } from '../../photos/new-photos.ts';
import type { Upload } from '../../photos/upload.ts';
import type { New } from '../../records/new-record.ts';
import { caseIn, caseParameters, caseQuestions } from '../case.ts';
import { questionsFor, valuesIn, type Field } from '../fields.ts';
import { decodeIncident, type Incident } from '../incident.ts';
import type { Write } from '../../records/save.ts';

export const UNTOUCHED = {
  building: '',
  type: '',
  /** The answers to the questions about every incident, and to those about this type. */
  answers: {} as Answers,
  typeAnswers: {} as Answers,
  photos: [] as readonly EnteredPhoto[],
};
export type Entered = typeof UNTOUCHED & Begun;

export interface Known {
  readonly buildings: readonly Summary<'incidentTypes'>[];
  /** The organization's questions about the chosen type. */
  readonly template: Template | undefined;
  /** Whether there may be such questions that aren't on the device yet. */
  readonly isTemplateAwaited: boolean;
}

const NARRATIVE = [
  {
    name: 'narrative',
    id: 'txtNarrativeInc2',
    label: 'NARRATIVE',
    kind: 'text',
    missing: STRINGS.ENTER_NARRATIVE,
  },
] as const satisfies readonly Field[];

export type Form = ReturnType<typeof formOf>;

/** If there is only one building, it is chosen. */
export function formOf({ building: id, type: typeId }: Entered, { buildings, template }: Known) {
  const only = buildings.length === 1 ? buildings[0] : undefined;
  const building = buildings.find(({ buildingId }) => buildingId === id) ?? only;
  const types = (building?.incidentTypes ?? []).filter((type) => type.id !== '0').toSorted(byName);
  const type = types.find((one) => one.id === typeId);
  return {
    building,
    types,
    type,
    note: (type && template?.note) ?? '',
    questions: [...caseQuestions({}, '2'), ...questionsFor(NARRATIVE)],
    typeQuestions: type && template ? questionsOf(propose(template)) : [],
  };
}

/** What the user still has to choose. */
export function faultIn({ building, types, type }: Form): Fault | undefined {
  const field = 'ddBuildingInc2';
  if (!building) return { text: STRINGS.SELECT_BUILDING, field };
  if (types.length === 0) return { text: sayNoTypes('incidents'), field };
  if (!type) return { text: STRINGS.SELECT_TYPE, field: 'ddTypeInc2' };
  return undefined;
}

interface Filled {
  readonly form: Form;
  readonly entered: Entered & { readonly placeholder: string };
  readonly template: Template | undefined;
  /** The answers to all questions. */
  readonly answers: Answers;
}

/** The form must have no fault. */
export async function newIncidentOf(
  { form, entered, template, answers }: Filled,
  { statuses, labels }: Session,
  upload: (incident: Incident) => Promise<Upload<Incident>>,
): Promise<New<Incident>> {
  const { at, placeholder } = entered;
  const [building, type] = [form.building!, form.type!];
  const asked = template && attach(template, type.id, answers, 'INCF');
  const { narrative = '' } = valuesIn(NARRATIVE, answers);
  // It is assumed that the incident happened when the user opened the form.
  const moment = dateToQor(new Date(at));
  const record = decodeIncident({
    serviceRequestId: placeholder,
    externalMapping: placeholder,
    buildingId: building.buildingId,
    buildingName: building.buildingName,
    incidentType: type.name,
    ...caseIn(answers),
    dateOccurred: moment,
    dateReported: moment,
    narrative,
    status: 'Opened',
    statuses,
    label: '0',
    labels,
    questions: asked?.questions,
    // Only incidents of some types have these sections.
    ...(type.isShowEmergency && { emergencyServices: {} }),
    ...(type.isShowPersons && { persons: [] }),
    ...(type.isShowAutosItems && { autos: [], items: [] }),
  });
  const photos = await upload(record);
  const creation: Write<Incident> = {
    parameters: {
      fsbmt: 'submitNewIncident',
      subTT: 'NewInc',
      ...caseParameters(record, type, narrative),
      templateJSON: '',
      photo_pending: entered.photos.length > 0 ? '1' : '',
      ...asked?.parameters,
    },
    touches: addition('record'),
  };
  return { record, writes: [creation, ...photos.writes], alongside: () => photos.alongside };
}

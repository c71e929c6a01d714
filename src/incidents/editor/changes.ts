/** All that can be done with an incident: what the server is told, and how the record changes. */
import { addition } from '../../core/queue/touched-parts.ts';
import type { Named } from '../../core/text/decode.ts';
import { answerParameters, questionsWithAnswers } from '../../forms/custom-questions.ts';
import type { Answers } from '../../forms/question.ts';
import type * as records from '../../records/save.ts';
import { caseIn, caseParameters } from '../case.ts';
import type { EntryKind } from '../entries/kinds.ts';
import { lastingId } from '../entries/lasting.ts';
import type { Entry, Incident } from '../incident.ts';
import { entryParameters, handlingParameters, serviceParameters } from '../full-parameters.ts';

type Write = records.Write<Incident>;

interface Details {
  /** To all questions about the case, the organization's own included. */
  readonly answers: Answers;
  readonly status: string;
  readonly label: string;
  /** What is added to the narrative, '' for nothing. */
  readonly narrative: string;
  /** Undefined where the building has no such type any more. */
  readonly type: Named | undefined;
}

export function saveDetails(incident: Incident, details: Details): Write {
  const { answers, status, label, narrative, type } = details;
  const changed = { ...caseIn(answers), status, label };
  return {
    parameters: {
      fsbmt: 'doSaveIncident',
      ...caseParameters({ ...incident, ...changed }, type, narrative),
      ...handlingParameters(changed),
      ...answerParameters(incident.questions, answers),
    },
    touches: ['details', ...(narrative ? [addition('narrative')] : [])],
    change: (stored) => ({
      ...stored,
      ...changed,
      questions: questionsWithAnswers(stored.questions, answers),
    }),
    // The server breaks lines in the same way.
    pending: `Save changes pending${narrative && `<br />Narrative added: ${narrative}`}`,
  };
}

export const saveEmergencyServices = (services: Entry): Write => ({
  parameters: {
    fsbmt: 'updateEmergencyServices',
    history: 'true',
    ...serviceParameters(services),
  },
  touches: 'services',
  change: (incident) => ({
    ...incident,
    emergencyServices: { ...incident.emergencyServices, ...services },
  }),
  pending: 'Saved Changes to Emergency Services',
});

/** A person, an auto or an item, with its id. */
export function saveEntry(kind: EntryKind, entry: Entry, isNew: boolean): Write {
  const { idName, calledThere } = kind;
  const told = entryParameters(kind, entry);
  return {
    parameters: { ...kind.save, ...told, ...(isNew && { extMappings: 1 }) },
    touches: partOf(kind, entry),
    references: [referenceTo(kind, entry)],
    ...(isNew && { adds: entry[idName]! }),
    change: changeEntries(kind, (entries) =>
      isNew
        ? [...entries, entry]
        : entries.map((one) => (isSame(kind, one, entry) ? { ...one, ...told } : one)),
    ),
    pending: `${isNew ? 'Added' : 'Saved changes to'} ${calledThere}: ${kind.nameOf(entry)}`,
  };
}

export function removeEntry(kind: EntryKind, entry: Entry): Write {
  const { idName } = kind;
  const { fsbmt, idName: name, pending } = kind.remove;
  return {
    parameters: { fsbmt, history: true },
    touches: partOf(kind, entry),
    formValues: [[kind.fields()[0]!.label, kind.nameOf(entry)]],
    references: [{ ...referenceTo(kind, entry), name }],
    deletes: entry[idName]!,
    change: changeEntries(kind, (entries) => entries.filter((one) => !isSame(kind, one, entry))),
    pending,
  };
}

const partOf = ({ name, idName }: EntryKind, entry: Entry) =>
  `${name.toLowerCase()} ${lastingId(idName, entry)}`;

const referenceTo = ({ idName, objectType }: EntryKind, entry: Entry) => ({
  name: idName,
  objectType,
  id: entry[idName]!,
});

const isSame = ({ idName }: EntryKind, one: Entry, other: Entry) =>
  lastingId(idName, one) === lastingId(idName, other);

const changeEntries =
  ({ list }: EntryKind, change: (entries: readonly Entry[]) => readonly Entry[]) =>
  (incident: Incident): Incident => ({ ...incident, [list]: change(incident[list] ?? []) });

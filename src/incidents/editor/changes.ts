/** All changes of an incident: what is sent to the server, and how the record changes. */
import { addition } from '../../core/queue/touched-parts.ts';
import type { Named } from '../../core/text/decode.ts';
import { questionsWithAnswers } from '../../forms/custom-questions.ts';
import type { Answers } from '../../forms/question.ts';
import type * as records from '../../records/save.ts';
import { caseIn } from '../case.ts';
import type { EntryKind } from '../entries/kinds.ts';
import { lastingId } from '../entries/placeholders.ts';
import type { Entry, Incident } from '../incident.ts';
import { entryParameters } from '../rebasing.ts';

type Write = records.Write<Incident>;

interface Details {
  /** The answers to all questions about the case, including the organization's own. */
  readonly answers: Answers;
  readonly status: string;
  readonly label: string;
  /** The text to add to the narrative, '' for none. */
  readonly narrative: string;
  /** Undefined if the building no longer has this type. */
  readonly type: Named | undefined;
}

export function saveDetails(details: Details): Write {
  const { answers, status, label, narrative, type } = details;
  const changed = { ...caseIn(answers), status, label };
  return {
    parameters: {
      fsbmt: 'doSaveIncident',
      prm_details: narrative,
      ...(type && { id_issue: type.id }),
    },
    touches: ['details', ...(narrative ? [addition('narrative')] : [])],
    change: (stored) => ({
      ...stored,
      ...changed,
      questions: questionsWithAnswers(stored.questions, answers),
    }),
    // The server's own entries have the same tag for a new line.
    pending: `Save changes pending${narrative && `<br />Narrative added: ${narrative}`}`,
  };
}

export const saveEmergencyServices = (services: Entry): Write => ({
  parameters: {
    fsbmt: 'updateEmergencyServices',
    history: 'true',
  },
  touches: 'services',
  change: (incident) => ({
    ...incident,
    emergencyServices: { ...incident.emergencyServices, ...services },
  }),
  pending: 'Saved Changes to Emergency Services',
});

/** Saves a person, an auto or an item. */
export function saveEntry(kind: EntryKind, entry: Entry, isNew: boolean): Write {
  const { idName, historyName } = kind;
  const values = entryParameters(kind, entry);
  return {
    parameters: { ...kind.save, ...values, ...(isNew && { extMappings: 1 }) },
    touches: partOf(kind, entry),
    references: [referenceTo(kind, entry)],
    ...(isNew && { adds: entry[idName]! }),
    change: changeEntries(kind, (entries) =>
      isNew
        ? [...entries, entry]
        : entries.map((one) => (isSame(kind, one, entry) ? { ...one, ...values } : one)),
    ),
    pending: `${isNew ? 'Added' : 'Saved changes to'} ${historyName}: ${kind.nameOf(entry)}`,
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

const partOf = ({ part, idName }: EntryKind, entry: Entry) =>
  `${part} ${lastingId(idName, entry)}` as const;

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

/**
 * The parameters that changes of an incident send besides what the user has changed, so that they can be
 * rebased.
 */
import { mergeChanges } from '../core/queue/sending/merge.ts';
import type { Conflict } from '../core/queue/sending/rebase.ts';
import { touchesKind } from '../core/queue/touched-parts.ts';
import type { QueuedWrite } from '../core/queue/write.ts';
import type { Parameters } from '../core/requests/builders.ts';
import { presentAnswers } from '../forms/custom-questions.ts';
import { isPlaceholder } from '../records/reference.ts';
import type { FullParameters, Rebasing } from '../records/save.ts';
import { caseParameters } from './case.ts';
import { AUTOS, ITEMS, PERSONS, type EntryKind } from './entries/kinds.ts';
import { decodeServices, type Entry, type Incident } from './incident.ts';

/** How the office handles the incident; 0 if nothing is chosen. */
const handlingParameters = ({ status, label }: Pick<Incident, 'status' | 'label'>) => ({
  srlbl: label || '0',
  qorsrstatus: status || '0',
});

/** The record's `emrgPolice` is the parameter `FV_EMGSVC_POLICE`; its id is not sent. */
const serviceParameters = (services: Entry): Parameters =>
  Object.fromEntries(
    Object.entries(services).flatMap(([name, one]) =>
      name.startsWith('emrg')
        ? [[name.replace('emrg', 'FV_EMGSVC_').toUpperCase(), one] as const]
        : [],
    ),
  );

export const entryParameters = (kind: EntryKind, entry: Entry): Entry =>
  Object.fromEntries(kind.fields().map(({ name }) => [name, entry[name] ?? '']));

/** The values of the entry that a change is about; undefined while the server has given it no id. */
const entryIn =
  (...kinds: readonly EntryKind[]) =>
  (incident: Incident, own: Parameters) => {
    for (const kind of kinds) {
      const entry = incident[kind.list]?.find((one) => one[kind.idName] === own[kind.idName]);
      if (entry) return entryParameters(kind, entry);
    }
    return undefined;
  };

/**
 * The type is sent by its id, but the record has only its name. A type that the office has changed isn't
 * sent.
 */
export function mergeDetails(server: Parameters, base: Parameters, own: Parameters): Parameters {
  const { id_issue: typeId, ...others } = own;
  const isSame = typeId !== undefined && server['type'] === base['type'];
  return { ...mergeChanges(server, base, others), ...(isSame && { id_issue: typeId }) };
}

export const FULL_PARAMETERS: FullParameters<Incident> = {
  doSaveIncident: (incident, own) => ({
    type: incident.incidentType,
    ...caseParameters(incident, undefined, ''),
    ...handlingParameters(incident),
    ...presentAnswers(own, incident.questions),
  }),
  updateEmergencyServices: ({ emergencyServices = decodeServices({}) }) =>
    serviceParameters(emergencyServices),
  updatePersons: entryIn(PERSONS),
  updateAutoItems: entryIn(AUTOS, ITEMS),
  // They send no such values, but others may have removed the same.
  deletePersons: () => ({}),
  deleteAutoItem: () => ({}),
};

/** Settles the removal of a person, an auto or an item that is no longer there. */
function conflictWith(incident: Incident, write: QueuedWrite): Conflict | undefined {
  const { deletes } = write;
  const kind = [PERSONS, AUTOS, ITEMS].find(({ part }) => touchesKind(part, write));
  if (!kind || !deletes || isPlaceholder(deletes)) return undefined;
  // Undefined if the reply doesn't have such entries.
  const isGone = incident[kind.list]?.every((one) => one[kind.idName] !== deletes);
  return isGone ? { words: '', isSettled: true } : undefined;
}

export const REBASING: Rebasing<Incident> = {
  fullParameters: FULL_PARAMETERS,
  compareOnly: ['type'],
  merge: mergeDetails,
  conflict: conflictWith,
};

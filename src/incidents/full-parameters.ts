/** What changes of an incident tell the server besides what the user has changed. */
import { mergeChanges } from '../core/queue/sending/rebase.ts';
import type { Parameters } from '../core/requests/builders.ts';
import { presentAnswers } from '../forms/custom-questions.ts';
import type { FullParameters } from '../records/save.ts';
import { caseParameters } from './case.ts';
import { AUTOS, ITEMS, PERSONS, type EntryKind } from './entries/kinds.ts';
import type { Entry, Incident } from './incident.ts';

/** How the office goes on with it; 0 for nothing chosen. */
export const handlingParameters = ({ status, label }: Pick<Incident, 'status' | 'label'>) => ({
  srlbl: label || '0',
  qorsrstatus: status || '0',
});

/** What the record calls emrgPolice is FV_EMGSVC_POLICE where it is sent. */
export const serviceParameters = (services: Entry): Parameters =>
  Object.fromEntries(
    Object.entries(services).map(([name, one]) => [
      name.replace('emrg', 'FV_EMGSVC_').toUpperCase(),
      one,
    ]),
  );

export const entryParameters = (kind: EntryKind, entry: Entry): Entry =>
  Object.fromEntries(kind.fields().map(({ name }) => [name, entry[name] ?? '']));

/** One that was added on a phone goes by its placeholder until the server has read it. */
const involved =
  (...kinds: readonly EntryKind[]) =>
  (incident: Incident, told: Parameters) => {
    for (const kind of kinds) {
      const entry = incident[kind.list]?.find((one) => one[kind.idName] === told[kind.idName]);
      if (entry) return entryParameters(kind, entry);
    }
    return undefined;
  };

/** Its type is told by its number, and known by its name: it stays where the office has changed it. */
export function mergeDetails(server: Parameters, base: Parameters, own: Parameters): Parameters {
  const { id_issue: number, ...others } = own;
  const isSame = number !== undefined && server['type'] === base['type'];
  return { ...mergeChanges(server, base, others), ...(isSame && { id_issue: number }) };
}

export const FULL_PARAMETERS: FullParameters<Incident> = {
  doSaveIncident: (incident, told) => ({
    type: incident.incidentType,
    ...caseParameters(incident, undefined, ''),
    ...handlingParameters(incident),
    ...presentAnswers(told, incident.questions),
  }),
  updateEmergencyServices: ({ emergencyServices }) =>
    emergencyServices && serviceParameters(emergencyServices),
  updatePersons: involved(PERSONS),
  updateAutoItems: involved(AUTOS, ITEMS),
};

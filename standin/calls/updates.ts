/** What changed on the server since a client last read its lists: it counts the entries. */
import { impairmentsOf } from './impairments.ts';
import { incidentsOf } from './incidents.ts';
import { ownInspections } from './inspections/inspections.ts';
import { ownPMTasks } from './pmtasks/pm-tasks.ts';
import type { Asked } from './route.ts';
import { ownWorkOrders, unassignedWorkOrders } from './workorders/work-orders.ts';

export function listUpdates(asked: Asked): object {
  return {
    data: {
      WorkOrders: changes(asked, 'wo', ownWorkOrders(asked.data, asked.user)),
      UnassignedWorkOrders: changes(asked, 'unwo', unassignedWorkOrders(asked.data, asked.user)),
      PMTask: changes(asked, 'task', ownPMTasks(asked.data, asked.user)),
      Incidents: changes(asked, 'inc', incidentsOf(asked.data, asked.user)),
      Inspections: changes(asked, 'insp', ownInspections(asked.data, asked.user)),
      TimeCards: timeCardChanges(asked),
      Impairment: changes(asked, 'impair', impairmentsOf(asked.data, asked.user)),
    },
  };
}

function timeCardChanges({ user, parameters }: Asked) {
  const since = Number(parameters.get('tc_ts'));
  const changed = [...user.timeCard.values()].filter(({ code }) => code > since);
  return { list: changed.map(({ date }) => ({ date })) };
}

/** Tasks that are new to the list or changed since, and those that left it. */
function changes(
  { data, parameters }: Asked,
  list: 'wo' | 'unwo' | 'task' | 'inc' | 'insp' | 'impair',
  now: readonly { readonly id: number; readonly code: number }[],
) {
  const since = Number(parameters.get(`${list}_ts`));
  const held = (parameters.get(`${list}_ids`) ?? '').split(',').filter((id) => id !== '');
  const known = new Set(
    held
      .map((id) => data.placeholders.get(id)?.id ?? Number(id))
      // Skips the placeholders of records that the phone hasn't sent yet.
      .filter((id) => !Number.isNaN(id)),
  );
  const changed = now.filter(({ id, code }) => code > since || !known.has(id)).map(({ id }) => id);
  const present = new Set(now.map(({ id }) => id));
  const gone = [...known].filter((id) => !present.has(id));
  return { list: [...changed, ...gone].map((serviceRequestId) => ({ serviceRequestId })) };
}

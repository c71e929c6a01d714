/** Stores the tasks that are planned for a piece of equipment, and issues one before its time. */
import { getCalls, makeCall } from '../../core/queue/queue.ts';
import { addition } from '../../core/queue/touched-parts.ts';
import { getPropsReq } from '../../core/queue/write.ts';
import { getReadReq } from '../../core/requests/builders.ts';
import { getPMO } from '../../core/session/session.ts';
import type { StoreOp } from '../../core/store/store.ts';
import { decodeJSON, storedByKey } from '../../core/store/stored.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { flag, id, list, overlay, record, text, texts } from '../../core/text/decode.ts';
import { equipmentReference, referenceParameters } from '../../records/reference.ts';
import type { Watched } from '../../records/watch.ts';
import type { MachineOfBuilding } from '../../records/module-links.ts';
import type { Screen } from '../../records/screens.ts';
import { renewList } from '../../sync/engine/fresh.ts';
import { readRawList } from '../../sync/engine/empty-lists.ts';
import type { Run } from '../../sync/engine/run.ts';

export type PlannedTask = ReturnType<typeof decodeTask>;

function decodeTask(value: unknown) {
  const fields = record(value);
  const lines = (name: string) => list(fields[name], (line) => text(record(line)['text']));
  return {
    id: id(fields['id']),
    ...texts(fields, 'taskName', 'taskId', 'equipment', 'equipmentId', 'buildingId'),
    ...texts(fields, 'buildingName', 'equipmentLocation', 'details', 'assignedTo'),
    ...texts(fields, 'startDate', 'frequency'),
    isCritical: flag(fields['isCritical']),
    steps: lines('steps'),
    meterReadings: lines('meterReadings'),
    partsAndTools: lines('partsAndTools'),
    /** Whether it was issued on this device. The server will remove it from the list. */
    isFired: flag(fields['isFired']),
  } as const;
}

/** The parameter that names the task to issue. */
export const ISSUE = 'schedIssueId[]';

const BEGINNING = 'eqUpcomingTasks_bld';
const keyOf = ({ id: equipmentId, buildingId }: MachineOfBuilding) =>
  `${BEGINNING}${buildingId}eq_${equipmentId}_${getPMO().id}`;

const read = storedByKey((json): readonly PlannedTask[] | undefined => {
  const { data } = record(json);
  return Array.isArray(data) ? list(data, decodeTask) : undefined;
});

/** Undefined until they were loaded for the first time. */
export function plannedFor(
  equipment: MachineOfBuilding,
): Watched<readonly PlannedTask[] | undefined> {
  const key = keyOf(equipment);
  return {
    keys: [key],
    async read() {
      const [tasks, calls] = await Promise.all([read(key), getCalls()]);
      // After a refusal the list was read again. If its author has it sent once more, only the queue knows.
      const waiting = new Set(calls.map(({ write }) => write?.parameters[ISSUE]));
      return tasks?.map((task) => (waiting.has(task.id) ? { ...task, isFired: true } : task));
    },
  };
}

export async function renewPlanned(equipment: MachineOfBuilding): Promise<void> {
  const key = keyOf(equipment);
  const load = async (run: Run) => {
    const request = getReadReq({
      qorBT: 'OB',
      json: 'T',
      subTT: 'GetUpcomingTasks',
      id_site: equipment.buildingId,
      ...referenceParameters(equipmentReference(equipment.id)),
    });
    const sent = await readRawList(run, { key, request, subject: 'Upcoming Tasks.' });
    if (sent) await run.store([[key, sent.text]]);
  };
  // No refresh reads them.
  await renewList(key, load, { always: true });
}

/**
 * Lets the tasks be read again if one was not issued after all. The id is the rest of their store key, such as
 * `40eq_71_7`.
 */
export const upcomingScreen: Screen = {
  key: (rest) => BEGINNING + rest,
  async renew(rest) {
    const [, buildingId, id] = /^(\d+)eq_(.+)_/.exec(rest) ?? [];
    if (buildingId && id) await renewPlanned({ id, buildingId });
  },
};

export async function fire(equipment: MachineOfBuilding, task: PlannedTask): Promise<void> {
  const key = keyOf(equipment);
  const mark: StoreOp = [
    key,
    (stored) => {
      const reply = record(decodeJSON(stored));
      const data = list(reply['data'], record);
      const marked = (one: (typeof data)[number]) =>
        id(one['id']) === task.id ? overlay(one, { isFired: true }) : one;
      return stored && JSON.stringify({ ...reply, data: data.map(marked) });
    },
  ];
  const parameters = {
    fsbmt: 'fireUpcomingTasks',
    subTT: 'UpdatePM',
    id_site: task.buildingId,
    equip_id: task.equipmentId,
    fireTask: 1,
    submitAttachRemove: 'true',
    tz: Date.now(),
    [ISSUE]: task.id,
  } as const;
  await makeCall(
    getPropsReq(parameters, {
      module_name: 'pms',
      recordKey: key,
      touches: addition('task'),
      formValues: [[STRINGS.TASK_NAME, task.taskName]],
    }),
    [mark],
  );
}

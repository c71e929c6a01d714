/*
 * Runs the PM task routes directly against made-up demo data, without a server. Each test builds
 * its own organization, so what one test adds is not seen by the other. Requests are sent as the
 * first user through `ask`, and the replies are compared with the records in `data`.
 */
import { expect, test } from 'vitest';
import { createData, DEMO } from '../../data/data.ts';
import { changePMTask } from './pm-task-changes.ts';
import { listPMTasks, listPMTasksOfEquipment } from './pm-tasks.ts';

/**
 * A time without a zone is read as local time, so the instant depends on the machine running the
 * tests.
 */
const NOW = new Date('2027-03-01T12:00:00').getTime();

interface Reply {
  readonly success?: boolean;
  readonly data: readonly { readonly taskName: string; readonly buildingId: number | string }[];
}

function organization() {
  const data = createData(1, DEMO, NOW);
  const user = data.users[0]!;
  // The cast only satisfies the type; `URLSearchParams` turns numbers into text itself.
  const ask = (route: typeof listPMTasks, parameters: Record<string, string | number>) =>
    route({
      data,
      user,
      parameters: new URLSearchParams(parameters as Record<string, string>),
      files: [],
      at: NOW,
    }) as Reply;
  return { data, user, ask };
}

test('tasks are looked for by what they are about, and each is told whole', () => {
  const { data, user, ask } = organization();
  const [task] = [...data.pmTasks.values()].filter(({ assignee }) => assignee === user.party);
  const { building, equipment } = task!;
  const own = ask(listPMTasks, {}).data.length;
  const few = ask(listPMTasks, {
    qt: 'qtmy',
    id_site: building.id,
    srchlocid: equipment.suite!.id,
  });
  // Holds while the demo data gives the first user that many open tasks.
  expect(own).toBe(DEMO.pmTasks);
  // Needs at least one own task outside the chosen suite, or the filter would prove nothing.
  expect(few.data.length).toBeLessThan(own);
  // Extra fields such as `isStepDone` are ignored, but the number of steps must match exactly.
  expect(few.data[0]).toMatchObject({
    taskName: task!.name,
    steps: task!.steps.map(({ text }) => ({ text })),
  });
  const all = ask(listPMTasks, { qt: 'qtbb', id_site: building.id }).data;
  // The ids are made numbers first because a reply may carry them as text.
  expect(new Set(all.map(({ buildingId }) => Number(buildingId)))).toEqual(new Set([building.id]));
});

test('a machine gets a task besides what is planned', () => {
  const { data, user, ask } = organization();
  const { building, equipment } = [...data.pmTasks.values()][0]!;
  const machine = { equip_id: equipment.id, id_site: building.id };
  const before = ask(listPMTasksOfEquipment, machine).data.length;
  const added = { task_name: 'Noise at night', assign_to: user.party.id, qorpmdays: 3 };
  const write = { ...machine, fsbmt: 'parseUnscheduledByEquipment' };
  // Sent without a name or an assignee. The later count of `before + 1` also proves that this
  // refused request added nothing.
  expect(ask(changePMTask, write).success).toBe(false);
  ask(changePMTask, { ...write, ...added });
  const after = ask(listPMTasksOfEquipment, machine).data;
  expect(after).toHaveLength(before + 1);
  expect(after.map(({ taskName }) => taskName)).toContain('Noise at night');
});

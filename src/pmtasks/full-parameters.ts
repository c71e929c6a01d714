/** What some changes of a PM task tell the server besides what the user has changed. */
import { mergeChanges } from '../core/queue/sending/rebase.ts';
import { escapeValue, type Parameters } from '../core/requests/builders.ts';
import type { FullParameters } from '../records/save.ts';
import { tickKeys } from './editor/work/ticks.ts';
import type { PMTask } from './pm-task.ts';

/** The server knows steps by their number, and those that nobody has ticked by their absence. */
export function stepParameters({ steps }: Pick<PMTask, 'steps'>): Parameters {
  const told = steps.flatMap(({ isStepDone, isStepNA }, index) =>
    isStepDone || isStepNA
      ? [[`steps_${index + 1}`, isStepDone ? 'qorrqstcheckbox' : 'qorrqstchecknappl'] as const]
      : [],
  );
  return Object.fromEntries(told);
}

/** The server has a name for each reading, and one for where it was read. */
export function readingParameters({ meterReadings }: Pick<PMTask, 'meterReadings'>): Parameters {
  const places = meterReadings.filter(({ isLocation }) => isLocation);
  return {
    ...Object.fromEntries(meterReadings.map(({ id, value }) => [escapeValue(id), value])),
    ...Object.fromEntries(places.map((one) => [one.locationId, one.locationValue])),
  };
}

/** The office may put in steps and take some out, while we know them by their text. */
export function mergeSteps(server: Parameters, base: Parameters, own: Parameters): Parameters {
  const placed = (one: Parameters) => followSteps(one, base, server);
  return mergeChanges(server, placed(base), placed(own));
}

function followSteps(own: Parameters, base: Parameters, server: Parameters): Parameters {
  const [then, today] = [base, server].map(({ texts }) => [texts ?? []].flat());
  const all = Object.entries(own).flatMap(([name, value]) => {
    const [, number] = /^steps_(\d+)$/.exec(name) ?? [];
    if (!number) return [[name, value] as const];
    const indexNow = today!.indexOf(then![Number(number) - 1]!);
    return indexNow < 0 ? [] : [[`steps_${indexNow + 1}`, value] as const];
  });
  return Object.fromEntries(all);
}

const statusOf = ({ status }: PMTask) => ({ qorsrstatus: status });

export const FULL_PARAMETERS: FullParameters<PMTask> = {
  submitComment: statusOf,
  submitHours: statusOf,
  submitSaveSteps: (task) => ({ ...stepParameters(task), texts: tickKeys(task.steps) }),
  submitSaveReadings: readingParameters,
};

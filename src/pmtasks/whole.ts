/** What some changes of a PM task tell the server besides what the user has changed. */
import { escapeValue, type Parameters } from '../core/requests/builders.ts';
import type { Whole } from '../records/save.ts';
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

const statusOf = ({ status }: PMTask) => ({ qorsrstatus: status });

export const WHOLE: Whole<PMTask> = {
  submitComment: statusOf,
  submitHours: statusOf,
  submitSaveSteps: stepParameters,
  submitSaveReadings: readingParameters,
};

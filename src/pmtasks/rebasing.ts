/** How changes of a PM task go together with what the server has by then. */
import { mergeChanges } from '../core/queue/sending/merge.ts';
import { escapeValue, type Parameters } from '../core/requests/builders.ts';
import { list, type Fields } from '../core/text/decode.ts';
import { isTaskDecision } from '../core/queue/write.ts';
import { BASIS, conflictWith, keepingSummaries } from '../records/decisions.ts';
import type { FullParameters, Rebasing } from '../records/save.ts';
import { tickKeys } from './editor/work/ticks.ts';
import { assigneeOf, decodePMTask, isOpen, type PMTask } from './pm-task.ts';

/** The server identifies steps by their number. Steps without a tick are left out. */
export function stepParameters({ steps }: Pick<PMTask, 'steps'>): Parameters {
  const ticked = steps.flatMap(({ isStepDone, isStepNA }, index) =>
    isStepDone || isStepNA
      ? [[`steps_${index + 1}`, isStepDone ? 'qorrqstcheckbox' : 'qorrqstchecknappl'] as const]
      : [],
  );
  return Object.fromEntries(ticked);
}

/** Each reading has a parameter of its own, and another one for the location where it was read. */
function readingParameters({ meterReadings }: Pick<PMTask, 'meterReadings'>): Parameters {
  const places = meterReadings.filter(({ isLocation }) => isLocation);
  return {
    ...Object.fromEntries(meterReadings.map(({ id, value }) => [escapeValue(id), value])),
    ...Object.fromEntries(places.map((one) => [one.locationId, one.locationValue])),
  };
}

/** Whether the reply has none of the steps that the user saw: without them, all ticks would be removed. */
export const lacksSteps = ({ data }: Fields, { texts = [] }: Parameters): boolean =>
  [texts].flat().length > 0 && list(data, decodePMTask).every(({ steps }) => steps.length === 0);

/** The office may add or remove steps, which changes their numbers. So steps are matched by their texts. */
export function mergeSteps(server: Parameters, base: Parameters, own: Parameters): Parameters {
  const renumbered = (one: Parameters) => renumberSteps(one, base, server);
  return mergeChanges(server, renumbered(base), renumbered(own));
}

function renumberSteps(own: Parameters, base: Parameters, server: Parameters): Parameters {
  const [baseTexts, serverTexts] = [base, server].map(({ texts }) => [texts ?? []].flat());
  const all = Object.entries(own).flatMap(([name, value]) => {
    const [, number] = /^steps_(\d+)$/.exec(name) ?? [];
    if (!number) return [[name, value] as const];
    const index = serverTexts!.indexOf(baseTexts![Number(number) - 1]!);
    return index < 0 ? [] : [[`steps_${index + 1}`, value] as const];
  });
  return Object.fromEntries(all);
}

const statusOf = ({ status }: PMTask) => ({ qorsrstatus: status });

const statusAndSummary = ({ status, workSummary }: PMTask) => ({ status, workSummary });

export const FULL_PARAMETERS: FullParameters<PMTask> = {
  submitComment: statusOf,
  submitHours: statusOf,
  submitReassignTask: ({ status, assignedToId }) => ({ status, assignee: assignedToId }),
  submitCommentandClose: statusAndSummary,
  submitCommentandComplete: statusAndSummary,
  submitSaveSteps: (task) => ({ ...stepParameters(task), texts: tickKeys(task.steps) }),
  submitSaveReadings: readingParameters,
};

export const REBASING: Rebasing<PMTask> = {
  fullParameters: FULL_PARAMETERS,
  compareOnly: [...BASIS, 'texts'],
  merge: keepingSummaries(mergeSteps),
  conflict: (task, write) =>
    conflictWith({ ...task, isOpen: isOpen(task), assignee: assigneeOf(task) }, write),
  // Sent twice, it would overrule others.
  mustNotRepeat: isTaskDecision,
};

import { expect, test } from 'vitest';
import { decodePMTask } from './pm-task.ts';
import { mergeSteps, stepParameters, FULL_PARAMETERS } from './rebasing.ts';

const DONE = 'qorrqstcheckbox';
const taskWith = (...texts: string[]) => decodePMTask({ steps: texts.map((text) => ({ text })) });

test('a saved tick stays with its step while the office puts in others and takes some out', () => {
  const task = taskWith('Close the valve', 'Wait', 'Read the gauge');
  const steps = task.steps.map((step) => ({ ...step, isStepDone: true }));
  const told = { fsbmt: 'submitSaveSteps', ...stepParameters({ steps }) };
  const [before, now] = [task, taskWith('Wear gloves', 'Close the valve', 'Read the gauge')].map(
    (one) => FULL_PARAMETERS['submitSaveSteps']!(one, told)!,
  );
  expect(mergeSteps(now!, before!, told)).toEqual({
    fsbmt: 'submitSaveSteps',
    steps_2: DONE,
    steps_3: DONE,
  });
});

import { expect, test } from 'vitest';
import { decodePMTask } from '../../pm-task.ts';
import { withTicks, tickKeys } from './ticks.ts';

const stepsOf = (...texts: string[]) =>
  decodePMTask({ steps: texts.map((text) => ({ text })) }).steps;

test('Of steps with one text each keeps its own tick, in their order', () => {
  const [first, , second] = tickKeys(stepsOf('Oil', 'Test', 'Oil'));
  const ticks = { [first!]: true, [second!]: false };
  const now = withTicks(stepsOf('Sweep', 'Oil', 'Oil', 'Oil'), ticks);
  expect(now.map(({ isStepDone, isStepNA }) => [isStepDone, isStepNA])).toEqual([
    [false, false],
    [true, false],
    [false, true],
    [false, false],
  ]);
});

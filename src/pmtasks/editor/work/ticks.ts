/** The user's unsaved ticks of steps. */
import type { Step } from '../../pm-task.ts';

/**
 * True for a step that is done, false for one that doesn't apply, null for a removed tick. The keys are made
 * from the steps' texts, since the office may add or change steps meanwhile.
 */
export type Ticks = Readonly<Partial<Record<string, boolean | null>>>;

/** The text of each step, numbered in case several steps have the same text. */
export function tickKeys(steps: readonly Step[]): string[] {
  const counts = new Map<string, number>();
  return steps.map(({ text }) => {
    const count = (counts.get(text) ?? 0) + 1;
    counts.set(text, count);
    return `${count} ${text}`;
  });
}

/** The saved steps as ticks. */
export function ticksOf(steps: readonly Step[]): Ticks {
  const keys = tickKeys(steps);
  const tickOf = ({ isStepDone, isStepNA }: Step) => (isStepDone || isStepNA ? isStepDone : null);
  return Object.fromEntries(steps.map((step, index) => [keys[index]!, tickOf(step)]));
}

/** The saved steps with the unsaved ticks on top. */
export function withTicks(steps: readonly Step[], ticks: Ticks): Step[] {
  const keys = tickKeys(steps);
  return steps.map((step, index) => {
    const isDone = ticks[keys[index]!];
    if (isDone === undefined) return step;
    return { ...step, isStepDone: isDone === true, isStepNA: isDone === false };
  });
}

/** Whether the ticks differ from the saved steps. */
export function changesSteps(steps: readonly Step[], ticks: Ticks): boolean {
  return withTicks(steps, ticks).some(
    ({ isStepDone, isStepNA }, index) =>
      isStepDone !== steps[index]!.isStepDone || isStepNA !== steps[index]!.isStepNA,
  );
}

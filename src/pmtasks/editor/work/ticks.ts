/** Steps as the user has ticked them and not yet saved. */
import type { Step } from '../../pm-task.ts';

/**
 * Whether a step is done; else it doesn't apply, and null where the user has taken their tick back. By
 * the step's text, since the office may put in others or change what is to be done.
 */
export type Ticks = Readonly<Record<string, boolean | null>>;

/** Of several steps with one text each has its turn. */
export function tickKeys(steps: readonly Step[]): string[] {
  const turns = new Map<string, number>();
  return steps.map(({ text }) => {
    const turn = (turns.get(text) ?? 0) + 1;
    turns.set(text, turn);
    return `${turn} ${text}`;
  });
}

/** What was ticked last goes before what is saved. */
export function ticked(steps: readonly Step[], ticks: Ticks): Step[] {
  const keys = tickKeys(steps);
  return steps.map((step, index) => {
    const isDone = ticks[keys[index]!];
    if (isDone === undefined) return step;
    return { ...step, isStepDone: isDone === true, isStepNA: isDone === false };
  });
}

/** Whether there is anything to be saved. */
export function changesSteps(steps: readonly Step[], ticks: Ticks): boolean {
  return ticked(steps, ticks).some(
    ({ isStepDone, isStepNA }, index) =>
      isStepDone !== steps[index]!.isStepDone || isStepNA !== steps[index]!.isStepNA,
  );
}

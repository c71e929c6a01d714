/** Steps as the user has ticked them and not yet saved. */
import type { Step } from '../../pm-task.ts';

/** With the text that the step had then: a step that the office has changed since is not ticked. */
interface Tick {
  readonly text: string;
  /** Else it doesn't apply. */
  readonly isDone: boolean;
}

/** By the step's place. */
export type Ticks = Readonly<Record<number, Tick>>;

/** What was ticked last goes before what is saved. */
export function ticked(steps: readonly Step[], ticks: Ticks): Step[] {
  return steps.map((step, place) => {
    const tick = ticks[place];
    return tick?.text === step.text
      ? { ...step, isStepDone: tick.isDone, isStepNA: !tick.isDone }
      : step;
  });
}

/** Whether there is anything to be saved. */
export function changesSteps(steps: readonly Step[], ticks: Ticks): boolean {
  return ticked(steps, ticks).some(
    ({ isStepDone, isStepNA }, place) =>
      isStepDone !== steps[place]!.isStepDone || isStepNA !== steps[place]!.isStepNA,
  );
}

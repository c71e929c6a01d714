/** The section for the steps of a PM task. Each is ticked as done or as not applicable. */
import { html, nothing } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { tap } from '../../../kit/controls/binding.ts';
import { changedFrom, type Draft } from '../../../kit/drafts.ts';
import type { PMTask, Step } from '../../pm-task.ts';
import { saveSteps } from '../changes.ts';
import { offersOf } from '../offers.ts';
import type { Editor, Props } from '../section.ts';
import { changesSteps, ticksOf, withTicks, tickKeys, type Ticks } from './ticks.ts';

export interface TickDraft {
  readonly ticks: Ticks;
}

const isTicked = ({ isStepDone, isStepNA }: Step, isDone: boolean) =>
  isDone ? isStepDone : isStepNA;

export function stepsSection({ saveTyped, redraw }: Editor, typed: Draft<TickDraft>) {
  /** The ticks before "all steps" was ticked, to be restored when that is undone. */
  let before: Ticks | undefined;
  let saved: readonly Step[] = [];

  function change(ticks: Ticks): void {
    typed.change({ ticks: changedFrom(ticksOf(saved), ticks) });
    redraw();
  }

  /** A second tap removes the tick. */
  function tick(steps: readonly Step[], index: number, isDone: boolean): void {
    before = undefined;
    const key = tickKeys(steps)[index]!;
    change({ ...typed.value.ticks, [key]: isTicked(steps[index]!, isDone) ? null : isDone });
  }

  function tickAll(steps: readonly Step[], isDone: boolean): void {
    const isUndone = steps.every((step) => isTicked(step, isDone));
    const same = (value: boolean | null) =>
      Object.fromEntries(tickKeys(steps).map((key) => [key, value]));
    if (isUndone) {
      change(before ?? same(null));
      before = undefined;
    } else {
      before ??= typed.value.ticks;
      change(same(isDone));
    }
  }

  function saveTicks(task: PMTask): Promise<boolean> {
    before = undefined;
    return saveTyped('tblStepsPM', typed, ({ ticks }) => saveSteps(task, ticks), 'Steps saved');
  }

  const choice = (steps: readonly Step[], index: number, isDone: boolean) =>
    html`<label>
      <input
        type="radio"
        name="steps_${index + 1}"
        id="steps_${isDone ? 'd' : 'n'}${index}"
        aria-label=${isDone ? 'Done' : 'N/A'}
        .checked=${live(isTicked(steps[index]!, isDone))}
        @click=${() => tick(steps, index, isDone)}
      />
    </label>`;

  const choiceForAll = (steps: readonly Step[], isDone: boolean) =>
    html`<label>
      ${isDone ? 'Done' : 'N/A'}<span class="unseen"> for all steps</span>
      <input
        type="checkbox"
        .checked=${live(steps.every((step) => isTicked(step, isDone)))}
        @change=${() => tickAll(steps, isDone)}
      />
    </label>`;

  function checklist(task: PMTask) {
    const { ticks } = typed.value;
    saved = task.steps;
    const steps = withTicks(saved, ticks);
    return html`<div id="tblStepsPM" class="checklist">
        <div>
          <span aria-hidden="true">All steps</span>
          ${choiceForAll(steps, true)}${choiceForAll(steps, false)}
        </div>
        ${steps.map(
          ({ text }, index) =>
            html`<fieldset>
              <legend>${index + 1}. ${text}</legend>
              ${choice(steps, index, true)}${choice(steps, index, false)}
            </fieldset>`,
        )}
      </div>
      <button
        id="btnSaveStepsPM"
        class=${changesSteps(task.steps, ticks) ? 'main' : ''}
        @click=${tap(() => saveTicks(task))}
      >
        Save Changes
      </button>`;
  }

  return (props: Props) => {
    const { record: task } = props;
    if (task.steps.length === 0 || !offersOf(props).work) return nothing;
    return html`<details id="liPMSteps" open>
      <summary><h2>Steps</h2></summary>
      <div class="fields">
        ${
          task.stepsEditable
            ? checklist(task)
            : html`<ol id="tblStepsPM">
                ${task.steps.map(({ text }, index) => html`<li>${index + 1}. ${text}</li>`)}
              </ol>`
        }
      </div>
    </details>`;
  };
}

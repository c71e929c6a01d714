/** The steps of a PM task: each is done, or doesn't apply. */
import { html, nothing } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { tap } from '../../../kit/controls/binding.ts';
import type { Draft } from '../../../kit/drafts.ts';
import type { PMTask, Step } from '../../pm-task.ts';
import { saveSteps } from '../changes.ts';
import { offersOf } from '../offers.ts';
import type { Editor, Scene } from '../section.ts';
import { changesSteps, ticked, tickKeys, type Ticks } from './ticks.ts';

export interface TickDraft {
  readonly ticks: Ticks;
}

export function stepsSection({ saveTyped, redraw }: Editor, typed: Draft<TickDraft>) {
  function tick(steps: readonly Step[], indexes: Iterable<number>, isDone: boolean): void {
    const keys = tickKeys(steps);
    const now = Array.from(indexes, (index) => [keys[index]!, isDone] as const);
    typed.change({ ticks: { ...typed.value.ticks, ...Object.fromEntries(now) } });
    redraw();
  }

  const saveTicks = (task: PMTask) =>
    saveTyped(typed, ({ ticks }) => saveSteps(task, ticks), 'Steps saved');

  function choice(steps: readonly Step[], index: number, isDone: boolean) {
    const { isStepDone, isStepNA } = steps[index]!;
    return html`<label>
      <input
        type="radio"
        name="steps_${index + 1}"
        id="steps_${isDone ? 'd' : 'n'}${index}"
        aria-label=${isDone ? 'Done' : 'N/A'}
        .checked=${live(isDone ? isStepDone : isStepNA)}
        @change=${() => tick(steps, [index], isDone)}
      />
    </label>`;
  }

  function checklist(task: PMTask) {
    const { ticks } = typed.value;
    const steps = ticked(task.steps, ticks);
    const all = (isDone: boolean) =>
      html`<button class="plain" @click=${() => tick(steps, steps.keys(), isDone)}>
        ${isDone ? 'Done' : 'N/A'}<span class="unseen">for all steps</span>
      </button>`;
    return html`<div id="tblStepsPM" class="checklist">
        <div>${all(true)}${all(false)}</div>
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

  return (scene: Scene) => {
    const { record: task } = scene;
    if (task.steps.length === 0 || !offersOf(scene).work) return nothing;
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

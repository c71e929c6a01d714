/** The button for a work order's next step: acknowledge it, arrive, or resolve its hold. */
import { html, nothing } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { STRINGS } from '../../../core/strings/strings.ts';
import { sayDayAndTime } from '../../../core/text/dates.ts';
import { tap } from '../../../kit/controls/binding.ts';
import { sayAloud } from '../../../kit/news.ts';
import { icon } from '../../../kit/views/icons.ts';
import { acknowledge, arrive, resolveHold } from '../changes.ts';
import { offersOf } from '../offers.ts';
import type { Editor, Props } from '../section.ts';

/** Says when a scheduled work order is due; it has no next step before that. */
function scheduled(props: Props) {
  if (offersOf(props).nextStep !== 'scheduled') return nothing;
  const { scheduledDate } = props.record;
  return html`<p id="liScheduled">
    ${icon('plan')}
    <span id="scheduled_message"
      >${scheduledDate ? STRINGS.SHEDULED1 + sayDayAndTime(scheduledDate) : STRINGS.SHEDULED2}</span
    >
  </p>`;
}

const ACKNOWLEDGE = { label: 'Acknowledge', change: acknowledge, done: 'Acknowledged' };
const ARRIVE = { label: 'Arrive', change: arrive, done: 'Arrived' };
const RESOLVE = { label: 'Resolve Hold', change: () => resolveHold(), done: 'Hold resolved' };

const PANES = {
  acknowledge: ['liAcknowledge', 'btnSubmitAcknowledge', ACKNOWLEDGE],
  resolveToAcknowledge: ['liAcknowledge', 'btnRemoveHold1', RESOLVE],
  arrive: ['liArrive', 'btnSubmitArrive', ARRIVE],
  resolveToArrive: ['liArrive', 'btnResolveHoldTop', RESOLVE],
  resolveToWork: ['liResolveHold', 'btnResolveHold', RESOLVE],
} as const;

export function nextStep({ save }: Editor) {
  function next(props: Props) {
    const step = offersOf(props).nextStep;
    if (!step || step === 'scheduled') return nothing;
    const [pane, button, { label, change, done }] = PANES[step];
    async function submit(): Promise<void> {
      await save(change(props.session));
      sayAloud(done);
    }
    // Each step has a new button, so that a double tap doesn't press the next one. The focus goes to the
    // element around it, so that a key still held down doesn't press it either.
    return keyed(
      step,
      html`<div id=${pane} tabindex="-1">
        <button id=${button} class="main" @click=${tap(submit)}>${label}</button>
      </div>`,
    );
  }
  return { content: scheduled, next };
}

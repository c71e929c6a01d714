/** The hours spent on a work order, and the way to its end: completed or closed, as its organization does. */
import { html, nothing } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { nalert } from '../../../core/strings/alerts.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { validateHours } from '../../../core/text/validators.ts';
import { tap } from '../../../kit/controls/binding.ts';
import { draft } from '../../../kit/drafts.ts';
import { say } from '../../../kit/news.ts';
import { transition } from '../../../kit/pages.ts';
import { fact } from '../../../kit/views/facts.ts';
import { addHours } from '../changes.ts';
import { endDrafts } from '../closing/drafts.ts';
import { offersOf } from '../offers.ts';
import type { Editor, Scene } from '../section.ts';

export async function hoursSection({ draftKey, signal, save, redraw }: Editor) {
  const typed = await draft(endDrafts(draftKey).hours, { hours: '' }, signal);

  /** Says so, and shows the field, which may be far from the button. */
  async function refuse(): Promise<void> {
    await nalert(STRINGS.ENTER_VALID_HOURS);
    document.getElementById('txtHours')?.focus();
  }

  async function saveHours({ record }: Scene): Promise<void> {
    const taken = typed.value;
    if (!validateHours(taken.hours)) return refuse();
    const write = { ...addHours(taken.hours, record.status), pending: STRINGS.SAVE_PENDING };
    await save(write, [typed.removal]);
    await typed.discard(taken);
    redraw();
    say('Hours saved');
  }

  async function end({ record: order, building }: Scene): Promise<void> {
    const { hours } = typed.value;
    if (building?.hasMobileTimeTracking) {
      await transition('pageSaveCompleteWOSummary', { order, draftKey, hours: undefined });
    } else if (validateHours(hours)) {
      await transition('pageSaveCompleteWOSummary', { order, draftKey, hours });
    } else {
      await refuse();
    }
  }

  function content(scene: Scene) {
    const { record, building } = scene;
    if (!offersOf(scene).hours) return nothing;
    if (building?.hasMobileTimeTracking) {
      const { timeTrackingOrigHours: recorded } = record;
      return recorded
        ? html`<dl class="facts" id="liComment">${fact(STRINGS.RECORDED_TIME, recorded)}</dl>`
        : nothing;
    }
    return html`<div id="liComment">
      <label class="field">
        ${STRINGS.HOURS}
        <input
          id="txtHours"
          inputmode="decimal"
          autocomplete="off"
          .value=${live(typed.value.hours)}
          @input=${({ target }: Event) => typed.change({ hours: (target as HTMLInputElement).value })}
        />
      </label>
      <button id="btnSaveComment" @click=${tap(() => saveHours(scene))}>Save</button>
    </div>`;
  }

  function next(scene: Scene) {
    if (!offersOf(scene).end) return nothing;
    return html`<div id="woEnd" tabindex="-1">
      <button id="btnSaveCommentAndComplete" class="main" @click=${tap(() => end(scene))}>
        ${scene.session.isShowComplete ? 'Save & Complete' : 'Save & Close'}
      </button>
    </div>`;
  }

  return { content, next };
}

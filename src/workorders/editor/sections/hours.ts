/** The hours spent on a work order, and the button that completes or closes it, as its organization does. */
import { html, nothing } from 'lit-html';
import { STRINGS } from '../../../core/strings/strings.ts';
import { decimal } from '../../../core/text/decode.ts';
import { fromFloatHours, toHHMM } from '../../../core/text/hours.ts';
import { tap } from '../../../kit/controls/binding.ts';
import { transition } from '../../../kit/pages.ts';
import { fact } from '../../../kit/views/facts.ts';
import { hoursField } from '../../../records/labor/hours.ts';
import { addHoursAsLabor } from '../../../records/labor/labor.ts';
import { clockStatus } from '../../../timer/tracked.ts';
import type { WorkOrder } from '../../work-order.ts';
import { closingDrafts } from '../closing/drafts.ts';
import { lacksLabor } from '../closing/rules.ts';
import { offersOf } from '../offers.ts';
import type { Editor, Known, Props } from '../section.ts';

const IDS = { section: 'liComment', hours: 'txtHours', save: 'btnSaveComment' };

export async function hoursSection(editor: Editor) {
  const { draftKey } = editor;
  const { hours: hoursKey } = closingDrafts(draftKey);
  const { field, areReady } = await hoursField<WorkOrder, Known>(IDS, hoursKey, editor, {
    pending: () => STRINGS.SAVE_PENDING,
    needsLabor: ({ record: order, session }) => lacksLabor({ order, session }),
    addLabor: addHoursAsLabor,
  });

  async function openSummary(props: Props): Promise<void> {
    const hasHours = clockStatus(props) === undefined;
    if (hasHours && !(await areReady())) return;
    await transition('pageSaveCompleteWOSummary', { order: props.record, draftKey, hasHours });
  }

  function content(props: Props) {
    if (!offersOf(props).hours) return nothing;
    if (!clockStatus(props)) return field(props);
    const { timeTrackingOrigHours: recorded } = props.record;
    return recorded
      ? html`<dl class="facts" id="liComment">
          ${fact(STRINGS.RECORDED_TIME, toHHMM(fromFloatHours(decimal(recorded))))}
        </dl>`
      : nothing;
  }

  function next(props: Props) {
    const offers = offersOf(props);
    if (!offers.close) return nothing;
    return html`<div id="woEnd" tabindex="-1">
      <button
        id="btnSaveCommentAndComplete"
        class=${offers.start ? '' : 'main'}
        @click=${tap(() => openSummary(props))}
      >
        ${props.session.isShowComplete ? 'Save & Complete' : 'Save & Close'}
      </button>
    </div>`;
  }

  return { content, next };
}

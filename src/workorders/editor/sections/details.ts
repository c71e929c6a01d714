/** The facts of a work order, and its description, which some users may edit. */
import { html, nothing } from 'lit-html';
import { sayAddress } from '../../../buildings/place.ts';
import { formatDt } from '../../../core/text/dates.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { tap } from '../../../kit/controls/binding.ts';
import { textField } from '../../../kit/controls/fields.ts';
import { draft } from '../../../kit/drafts.ts';
import { fact } from '../../../kit/views/facts.ts';
import { badge } from '../../../kit/views/rows.ts';
import { isPlaceholder } from '../../../records/reference.ts';
import { isOverdue } from '../../badges.ts';
import type { Target, WorkOrder } from '../../work-order.ts';
import { offersOf } from '../offers.ts';
import type { Editor, Props } from '../section.ts';
import { issueTypeFields } from './issue-type.ts';

/** In characters. */
const LONGEST_DETAILS = 4000;

/** Null while the text is as the record has it. */
const AS_SAVED = { text: null as string | null };

export async function detailsSection(editor: Editor) {
  const { draftKey, signal, saveTyped, redraw } = editor;
  const [typed, issueType] = await Promise.all([
    draft(`${draftKey}_details`, AS_SAVED, signal),
    issueTypeFields(editor),
  ]);
  const startsOpen = typed.isUnsaved || issueType.isUnsaved;
  let showsAddress = false;

  async function toWrites({ text: changed }: typeof AS_SAVED, props: Props) {
    const text = (changed ?? props.record.details).trim();
    if (!text) return { text: STRINGS.ENTER_DETAILS, field: 'txtDetails' };
    const writes = await issueType.toWrites(props, text);
    return writes && { writes, alongside: issueType.removals };
  }

  async function saveDetails(props: Props): Promise<void> {
    const isSaved = await saveTyped(
      'liDetails',
      typed,
      (entered) => toWrites(entered, props),
      'Details saved',
    );
    if (isSaved) await issueType.discard();
  }

  function where({ record: order, building, session }: Props) {
    const noun = session.referToBuildingAs.toUpperCase();
    const address = sayAddress(building);
    const toggle = () => {
      showsAddress = !showsAddress;
      redraw();
    };
    const name = html`<button class="plain" aria-expanded=${showsAddress} @click=${toggle}>
      ${order.buildingName}
    </button>`;
    return [
      fact(`${noun} NAME`, address ? name : order.buildingName),
      showsAddress ? fact(`${noun} ADDRESS`, address, 'bAdr') : nothing,
    ];
  }

  function editable(props: Props) {
    const { record: order } = props;
    return html`${issueType.fields(props)}
      ${textField({
        id: 'txtDetails',
        label: STRINGS.DETAILS,
        isRequired: true,
        value: typed.value.text ?? order.details,
        change: (text) => typed.change({ text }, { text: order.details }),
        longest: LONGEST_DETAILS,
        lines: 7,
      })}
      <button id="btnSaveDetails" @click=${tap(() => saveDetails(props))}>Save Details</button>`;
  }

  return (props: Props) => {
    const { record: order, now } = props;
    const { editDetails } = offersOf(props);
    const groups = [
      [
        fact(
          STRINGS.REQUEST,
          isPlaceholder(order.serviceRequestId) ? '' : `#${order.serviceRequestId}`,
        ),
        fact(
          STRINGS.STATUS,
          order.isHeld ? badge({ label: order.status, icon: 'hold' }) : order.status,
        ),
        fact(STRINGS.SERVICE_LEVEL, /^none$/i.test(order.serviceLevel) ? '' : order.serviceLevel),
      ],
      where(props),
      [
        fact(STRINGS.ASSIGNED_TO, order.assignedTo),
        fact(STRINGS.ACKNOWLEDGED, formatDt(order.acknowledged)),
        fact(STRINGS.DATE_CREATED, formatDt(order.dateCreated)),
      ],
      order.targetThresholdArray.map((target) =>
        fact(`Must ${target.requirement} By`, due(target, order, now)),
      ),
      ...(editDetails
        ? []
        : [[fact(STRINGS.ISSUE_TYPE, order.categoryIssue), fact(STRINGS.DETAILS, order.details)]]),
    ];
    return html`<details id="liDetails" ?open=${startsOpen}>
      <summary><h2>Details</h2></summary>
      <div class="fields">
        <div id="detailsList" class="record-facts">
          ${groups.map((facts) => html`<dl class="facts">${facts}</dl>`)}
        </div>
        ${editDetails ? editable(props) : nothing}
      </div>
    </details>`;
  };
}

function due(target: Target, order: WorkOrder, now: number) {
  if (order.isHeld) return 'TBD';
  const date = formatDt(target.dueDate);
  return isOverdue(target, order, now)
    ? badge({ label: `${date}, overdue`, icon: 'alarm', tone: 'bad' })
    : date;
}

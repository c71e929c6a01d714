/**
 * The last page of a record's way: the user writes down what was done, and ends the work. What it
 * still lacks is said as soon as the page opens, before anything is typed; hours of work can be entered
 * right there, and those that were typed before are shown, since they go along. What was typed stays
 * through every way back until the record has ended.
 */
import { html, nothing, render } from 'lit-html';
import type { Building } from '../../buildings/building.ts';
import type { FormValues } from '../../core/queue/write.ts';
import type { StoreOp } from '../../core/store/store.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { validateHours } from '../../core/text/validators.ts';
import { bindEvent, getDOM, tap } from '../../kit/controls/binding.ts';
import { formInWords } from '../../kit/controls/in-words.ts';
import { showFault } from '../../kit/controls/fault.ts';
import { textField, tick } from '../../kit/controls/fields.ts';
import { draft } from '../../kit/drafts.ts';
import { goBackOne, type OpenPage } from '../../kit/pages.ts';
import { icon } from '../../kit/views/icons.ts';
import type { Action } from '../../kit/views/states.ts';
import type { Billed } from '../charges/billing-fields.ts';
import { payerAmong, payerFault, payerField } from '../charges/payer-field.ts';
import { isWorkTime, type PlainLabor } from '../labor/labor.ts';
import { watch, type Watched } from '../watch.ts';
import { asksForComment, LONGEST_SUMMARY, summaryFault } from './summary-rules.ts';
import './work-summary.css';

interface Ids {
  readonly title: string;
  readonly cancel: string;
  readonly fields: string;
  readonly text: string;
  readonly hours: string;
  /** Absent for kinds of records that nobody is billed for by name. */
  readonly billTo?: string;
  readonly label: string;
  readonly optional: string;
  /** Absent where summaries are no part of a bill. */
  readonly billable?: { readonly tick: string; readonly holder: string };
  readonly action: string;
  readonly actionLabel: string;
}

export interface WorkSummary {
  /** As typed. */
  readonly text: string;
  /** Whether it belongs on the bill, too. */
  readonly isBillable: boolean;
  /** The hours where closing asks for labor and the record has none: to be booked before it ends. */
  readonly labor: PlainLabor | undefined;
  /** Otherwise they are here, as typed. */
  readonly hours: string;
  /** All of it as it stands on the page. */
  readonly formValues: FormValues;
}

/** How a kind of record ends. */
export interface SummaryPage<T extends Billed> {
  /** Names the page and its button: "Close Task". */
  readonly title: string;
  readonly draftKey: string;
  /** What the record has for a summary so far. */
  readonly saved: string;
  /** The record with all that its rules need to know. */
  readonly source: Watched<T>;
  /** Why it can't end with this text, in the order in which the user is told. */
  readonly faultsIn: (record: T, text: string) => readonly string[];
  readonly labor: {
    /** Among the faults of a record that can't end without it. */
    readonly fault: string;
    /** The hours that were typed on the way here. */
    readonly hours: string;
    readonly label: (record: T) => string;
    /** Whether closing asks for it, be it now or later. */
    readonly isLacking: (record: T) => boolean;
  };
  /** The faults that this user can't mend anywhere. */
  readonly leftToOthers?: readonly string[];
  /** How the user can mend another fault from here. */
  readonly remedies?: Readonly<Record<string, (record: T) => Action>>;
  /** Saves it; false when the user has changed their mind on the way. */
  readonly close: (record: T, summary: WorkSummary, removal: StoreOp) => Promise<boolean>;
}

const offersBill = (building: Building | undefined) => !building?.isBillableNoteNone;

/** Done once the page is drawn; its record is left once it has ended. */
export async function showSummaryPage<T extends Billed>(
  ids: Ids,
  {
    title,
    draftKey,
    saved,
    source,
    faultsIn,
    labor,
    leftToOthers = [],
    remedies = {},
    close,
  }: SummaryPage<T>,
  { leave, signal }: Pick<OpenPage, 'leave' | 'signal'>,
): Promise<void> {
  getDOM(ids.title).textContent = title;
  getDOM(ids.actionLabel).textContent = title;
  bindEvent(ids.cancel, 'click', goBackOne);
  const [fields, action] = [getDOM(ids.fields), getDOM(ids.action)];
  const untouched = {
    text: saved,
    isBillable: false,
    correction: undefined as { readonly typed: string; readonly hours: string } | undefined,
    billTo: undefined as string | undefined,
  };
  const typed = await draft(draftKey, untouched, signal);

  /** As corrected here, unless others were typed on the way here since. */
  const hoursIn = ({ correction }: typeof untouched) =>
    correction?.typed === labor.hours ? correction.hours : labor.hours;

  /** Once the field is there it stays: a colleague may add labor while the user types. */
  let takesHours = labor.hours !== '';

  function hoursFields(record: T, isRequired: boolean) {
    takesHours ||= isRequired;
    if (!takesHours) return nothing;
    const { billTo } = typed.value;
    return [
      textField({
        id: ids.hours,
        label: labor.label(record),
        isRequired,
        keyboard: 'decimal',
        value: hoursIn(typed.value),
        change: (hours) => typed.change({ correction: { typed: labor.hours, hours } }),
      }),
      ids.billTo && labor.isLacking(record)
        ? payerField(ids.billTo, record.payers, billTo, (id) => {
            typed.change({ billTo: id });
            draw(record);
          })
        : nothing,
    ];
  }

  function draw(record: T): void {
    const { building } = record;
    const isRequired = building?.isCommentRequired ?? false;
    const isComment = asksForComment(building);
    const faults = faultsIn(record, title);
    // What the user can still enter here isn't missing yet.
    const missing = faults.filter((one) => one !== labor.fault);
    const isMendable = missing.some((one) => !leftToOthers.includes(one));
    render(
      html`${
        missing.length > 0
          ? html`<div class="missing" role="status">
              ${missing.map((one) => {
                const remedy = remedies[one]?.(record);
                return html`<strong>${icon('warning')} ${one}</strong> ${
                    remedy
                      ? html`<button @click=${tap(remedy.run)}>${remedy.label}</button>`
                      : nothing
                  }`;
              })}
              <p>${isMendable ? 'You can go back for it: what' : 'What'} you write here stays.</p>
            </div>`
          : nothing
      }
      ${hoursFields(record, faults.includes(labor.fault))}
      ${textField({
        id: ids.text,
        label: html`<span id=${ids.label}>${isComment ? 'Comment' : 'WORK SUMMARY'}</span>`,
        note: isRequired ? undefined : html` <span id=${ids.optional}>(Optional)</span>`,
        isRequired,
        value: typed.value.text,
        change: (text) => typed.change({ text }),
        longest: LONGEST_SUMMARY,
        lines: 6,
        placeholder: isComment ? 'Enter comment here' : 'Enter work summary here',
      })}
      ${
        ids.billable && offersBill(building)
          ? html`<div id=${ids.billable.holder}>
              ${tick({
                id: ids.billable.tick,
                label: 'Include in billable note',
                isTicked: typed.value.isBillable,
                change: (isBillable) => typed.change({ isBillable }),
              })}
            </div>`
          : nothing
      }`,
      fields,
    );
  }

  bindEvent(action, 'click', async () => {
    const record = await source.read();
    const taken = typed.value;
    const hours = takesHours ? hoursIn(taken) : '';
    const faults = faultsIn(record, taken.text);
    const [fault] = faults.filter((one) => one !== labor.fault || !isWorkTime(hours));
    if (fault) {
      const isSummary = fault === summaryFault(record.building, taken.text);
      const field = isSummary ? ids.text : fault === labor.fault ? ids.hours : undefined;
      return showFault({ text: fault, field });
    }
    if (!validateHours(hours)) {
      return showFault({ text: STRINGS.ENTER_VALID_HOURS, field: ids.hours });
    }
    const { billTo } = taken;
    const isLabor = labor.isLacking(record) && isWorkTime(hours);
    const unpaid = isLabor && payerFault(record.payers, billTo, ids.billTo);
    if (unpaid) return showFault(unpaid);
    const summary = {
      text: taken.text,
      isBillable: taken.isBillable && offersBill(record.building),
      labor: isLabor ? { hours, payer: payerAmong(record.payers, billTo) } : undefined,
      hours: isLabor ? '' : hours,
      formValues: formInWords(fields),
    };
    if (!(await close(record, summary, typed.removal))) return;
    await typed.discard(taken);
    await leave({ withOpener: true });
  });
  await watch(source, draw, signal);
}

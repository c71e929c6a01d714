/**
 * The page where the user writes a summary of the work and closes the record. It says at once what the record
 * still lacks. Hours can be entered here; hours that were typed on the record's screen are shown, since they
 * are sent, too. The drafts stay until the record is closed, even if the user goes back meanwhile.
 *
 * What was typed on the record's screen is sent with the closing, or the user is asked to give it up: either way
 * it is removed in the same transaction.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import type { Building } from '../../buildings/building.ts';
import type { FormValues } from '../../core/queue/write.ts';
import type { StoreOps } from '../../core/store/store.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { validateHours } from '../../core/text/validators.ts';
import { bindEvent, getDOM, tap } from '../../kit/controls/binding.ts';
import { readFormValues } from '../../kit/controls/form-values.ts';
import { showFault } from '../../kit/controls/fault.ts';
import { textField, tick } from '../../kit/controls/fields.ts';
import { discardDraft, draft, removalOf, saveOnce } from '../../kit/drafts.ts';
import { say } from '../../kit/news.ts';
import { goBackOne, type OpenPage } from '../../kit/pages.ts';
import { icon } from '../../kit/views/icons.ts';
import type { Action } from '../../kit/views/states.ts';
import type { Billed } from '../charges/billing-fields.ts';
import { payerAmong, payerFault, payerField } from '../charges/payer-field.ts';
import { isWorkTime, type PlainLabor } from '../labor/labor.ts';
import { save, type Editable, type EditableKind, type Write } from '../save.ts';
import { removeMyTasksItem } from '../stored-tasks.ts';
import { watch, type Watched } from '../watch.ts';
import { confirmWithoutRefused, isLaborReplaced, type IsReplaced } from './refused-dependencies.ts';
import { asksForComment, LONGEST_SUMMARY, summaryFault } from './summary-rules.ts';
import { confirmInputLoss } from './unsaved-input.ts';
import './work-summary.css';

interface Ids {
  readonly title: string;
  readonly cancel: string;
  readonly fields: string;
  readonly text: string;
  readonly hours: string;
  /** Absent for kinds of records for which no payer is chosen. */
  readonly billTo?: string;
  readonly label: string;
  readonly optional: string;
  /** Absent for kinds of records whose summary can't be put on a bill. */
  readonly billable?: { readonly tick: string; readonly holder: string };
  readonly action: string;
  readonly actionLabel: string;
}

export interface WorkSummary {
  /** As typed. */
  readonly text: string;
  /** Whether the summary is put on the bill, too. */
  readonly isBillable: boolean;
  /** The hours, if closing requires labor and the record has none: they are booked as labor first. */
  readonly labor: PlainLabor | undefined;
  /** The hours in all other cases, as typed. */
  readonly hours: string;
  /** All fields of the page with their labels. */
  readonly formValues: FormValues;
}

export interface Closing<T extends Editable> {
  readonly record: T;
  readonly writes: readonly Write<T>[];
  /** Further store operations of the same transaction. */
  readonly alongside?: StoreOps;
  /** For refused changes other than labor. */
  readonly isReplaced?: IsReplaced;
  /** What the user is told once it is saved. */
  readonly done: string;
}

/** What the page needs to know of a kind of record. */
export interface SummaryPage<T extends Editable, K extends Billed> {
  /** Names the page and its button: "Close Task". */
  readonly title: string;
  readonly kind: EditableKind<T>;
  /** The first part of the keys of the record's drafts. */
  readonly draftKey: string;
  /**
   * The drafts whose input is sent with the closing. That of the hours belongs to the record's screen: what is
   * corrected here is corrected there.
   */
  readonly drafts: { readonly summary: string; readonly hours: string };
  /** The summary that the record has so far. */
  readonly saved: string;
  /** The record with all that its rules need. */
  readonly source: Watched<K>;
  /** Why it can't be closed with this text, in the order in which the user is told. */
  readonly faultsIn: (record: K, text: string) => readonly string[];
  readonly labor: {
    /** The fault among `faultsIn` that says that labor is missing. */
    readonly fault: string;
    readonly label: (record: K) => string;
    /** Whether the record needs labor and has none; one that is completed needs it for its closing later. */
    readonly isLacking: (record: K) => boolean;
  };
  /** The faults that this user can't correct. */
  readonly leftToOthers?: readonly string[];
  /** By fault: how the user can correct it from here. */
  readonly remedies?: Readonly<Record<string, (record: K) => Action>>;
  /** Others may have changed the record since the page opened: whether the user still wants to close it. */
  readonly mayClose: (record: K) => Promise<boolean>;
  /** Asks for what has to be entered before; undefined if the user has changed their mind. */
  readonly toClosing: (record: K, summary: WorkSummary) => Promise<Closing<T> | undefined>;
}

const offersBill = (building: Building | undefined) => !building?.isBillableNoteNone;

/** Resolves once the page is drawn. After the closing the user is led back past the record. */
export async function showSummaryPage<T extends Editable, K extends Billed>(
  ids: Ids,
  closed: SummaryPage<T, K>,
  { leave, signal }: Pick<OpenPage, 'leave' | 'signal'>,
): Promise<void> {
  const {
    title,
    drafts,
    saved,
    source,
    faultsIn,
    labor,
    leftToOthers = [],
    remedies = {},
  } = closed;
  getDOM(ids.title).textContent = title;
  getDOM(ids.actionLabel).textContent = title;
  bindEvent(ids.cancel, 'click', goBackOne);
  const [fields, action] = [getDOM(ids.fields), getDOM(ids.action)];
  const untouched = {
    text: saved,
    isBillable: false,
    billTo: undefined as string | undefined,
  };
  const [typed, typedHours] = await Promise.all([
    draft(drafts.summary, untouched, signal),
    draft(drafts.hours, { hours: '' }, signal),
  ]);

  /** Once the field is shown it stays, even if a colleague adds labor while the user types. */
  let takesHours = typedHours.isUnsaved;

  function hoursFields(record: K, isRequired: boolean) {
    takesHours ||= isRequired;
    if (!takesHours) return nothing;
    const { billTo } = typed.value;
    return [
      textField({
        id: ids.hours,
        label: labor.label(record),
        isRequired,
        keyboard: 'decimal',
        value: typedHours.value.hours,
        change: (hours) => typedHours.change({ hours }),
      }),
      ids.billTo && labor.isLacking(record) && (isRequired || record.payers.length > 1)
        ? payerField(
            ids.billTo,
            record.payers,
            billTo,
            (id) => {
              typed.change({ billTo: id });
              draw(record);
            },
            isRequired,
          )
        : nothing,
    ];
  }

  function draw(record: K): void {
    const { building } = record;
    const isRequired = building?.isCommentRequired ?? false;
    const isComment = asksForComment(building);
    const faults = faultsIn(record, title);
    // Labor can be entered on this page, so it isn't listed as missing.
    const missing = faults.filter((one) => one !== labor.fault);
    render(
      html`${missing.length > 0 ? missingNote(record, missing, { leftToOthers, remedies }) : nothing}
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
    const entered = typed.value;
    const hours = takesHours ? typedHours.value.hours : '';
    const faults = faultsIn(record, entered.text);
    const [fault] = faults.filter((one) => one !== labor.fault || !isWorkTime(hours));
    if (fault) {
      const isSummary = fault === summaryFault(record.building, entered.text);
      const field = isSummary ? ids.text : fault === labor.fault ? ids.hours : undefined;
      return showFault({ text: fault, field });
    }
    if (!validateHours(hours)) {
      return showFault({ text: STRINGS.ENTER_VALID_HOURS, field: ids.hours });
    }
    const { billTo } = entered;
    const takesLabor = labor.isLacking(record) && isWorkTime(hours);
    const unpaid = takesLabor && payerFault(record.payers, billTo, ids.billTo);
    // Completing needs no labor: without a payer, the hours go along as they are.
    if (unpaid && faults.includes(labor.fault)) return showFault(unpaid);
    const isLabor = takesLabor && !unpaid;
    const summary = {
      text: entered.text,
      isBillable: entered.isBillable && offersBill(record.building),
      labor: isLabor ? { hours, payer: payerAmong(record.payers, billTo) } : undefined,
      hours: isLabor ? '' : hours,
      formValues: readFormValues(fields),
    };
    if (!(await close(record, summary))) return;
    await typed.discard(entered);
    await leave({ withOpener: true });
  });

  /** False if the user has changed their mind. */
  async function close(known: K, summary: WorkSummary): Promise<boolean> {
    const { kind, draftKey, mayClose, toClosing } = closed;
    const sent = Object.values(drafts);
    const givenUp = (await mayClose(known)) && (await confirmInputLoss(draftKey, sent));
    const closing = givenUp && (await toClosing(known, summary));
    if (!closing) return false;
    const { record, writes, alongside = [], isReplaced, done } = closing;
    const isEnteredAnew: IsReplaced = (refused, all) =>
      isLaborReplaced(summary, refused) || isReplaced?.(refused, all) === true;
    if (!(await confirmWithoutRefused(kind, record, writes, isEnteredAnew))) return false;
    const others = sent.filter((one) => one !== drafts.summary);
    const sendsHours = summary.labor !== undefined || summary.hours !== '';
    // Another window may have saved the same hours.
    const isSaved = await saveOnce(
      sendsHours ? [typedHours] : [],
      (hoursRemoval) =>
        save(kind, record, writes, [
          typed.removal,
          ...hoursRemoval,
          ...removalOf(others),
          ...givenUp.removal,
          removeMyTasksItem(record),
          ...alongside,
        ]),
      STRINGS.HOURS_ONCE_MORE,
    );
    if (!isSaved) return false;
    await Promise.all([...others.map(discardDraft), givenUp.discard()]);
    say(done);
    return true;
  }

  await watch(source, draw, signal);
}

/** Says what the record still lacks, and offers what the user can do about it from here. */
function missingNote<K extends Billed>(
  record: K,
  faults: readonly string[],
  { leftToOthers, remedies }: Required<Pick<SummaryPage<Editable, K>, 'leftToOthers' | 'remedies'>>,
): TemplateResult {
  const isMendable = faults.some((one) => !leftToOthers.includes(one));
  return html`<div class="missing" role="status">
    ${faults.map((one) => {
      const remedy = remedies[one]?.(record);
      return html`<strong>${icon('warning')} ${one}</strong> ${
          remedy ? html`<button @click=${tap(remedy.run)}>${remedy.label}</button>` : nothing
        }`;
    })}
    <p>${isMendable ? 'You can go back for it: what' : 'What'} you write here stays.</p>
  </div>`;
}

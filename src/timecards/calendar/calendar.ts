/**
 * The day that is being filled in, and all that the user can do from there. What they type is a draft
 * until it is saved; whichever way they leave the day, they are asked about it first.
 */
import { agrees, confirm, nalert } from '../../core/strings/alerts.ts';
import { getPMO } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { formatDateQor } from '../../core/text/dates.ts';
import { fromFloatHours } from '../../core/text/hours.ts';
import { showFault } from '../../kit/controls/fault.ts';
import type { Draft } from '../../kit/drafts.ts';
import { say } from '../../kit/news.ts';
import { ask } from '../../kit/pages.ts';
import { confirmCallsWithoutRefused } from '../../records/summary/refused-dependencies.ts';
import {
  addable,
  faultIn,
  linesOf,
  toDay,
  totalOf,
  type Entered,
  type Line,
  type Typed,
} from '../day.ts';
import { saveDay, submissionOf, submitWeek } from '../repository.ts';
import { dayOn, type TimeCard, type TimeCardDay } from '../time-card.ts';
import { judge, OPEN, type Verdict } from '../verdicts.ts';
import { currentWeek, firstDay, makeWeeks, type Week } from '../weeks.ts';

/** Of one day at a time. */
interface TypedDay {
  readonly date: string;
  readonly lines: Typed;
}

export const NOTHING: TypedDay = { date: '', lines: {} };

/** Of a day, in milliseconds since 1970. */
const beginningOf = (moment: Date) => new Date(moment).setHours(0, 0, 0, 0);

const CANCEL = 1;
const SAVE = 2;

/** By another phone, while this user was asked something or was on another page. */
const SUBMITTED_MEANWHILE =
  'This week has been submitted meanwhile. What you have entered is not in it.';

export class Calendar {
  readonly session = getPMO();
  weeks = makeWeeks(this.session, new Date());
  /** Undefined while it has never been loaded. */
  card: TimeCard | undefined;
  week = currentWeek(this.weeks, new Date());
  day = firstDay(this.week);

  #today = beginningOf(new Date());
  readonly #typed: Draft<TypedDay>;
  readonly #redraw: () => void;
  #verdicts: ReadonlyMap<Week, Verdict> = new Map();
  #saving: Promise<unknown> | undefined;

  constructor(typed: Draft<TypedDay>, redraw: () => void) {
    this.#typed = typed;
    this.#redraw = redraw;
  }

  /** Takes the time card as it is stored now. */
  update(card: TimeCard | undefined): void {
    const isFirst = !this.card;
    this.card = card;
    this.#verdicts = card ? judge(card, this.weeks) : new Map();
    if (isFirst) this.#goToUnsaved();
    this.#redraw();
  }

  /**
   * For a page that was left open until another day, or taken to another time zone, where its days would
   * begin on the evening before: its hours are no others'. What was typed stays where it is.
   */
  goToToday(): void {
    const now = new Date();
    const today = beginningOf(now);
    if (today === this.#today || this.#isUnsaved) return;
    this.#today = today;
    this.weeks = makeWeeks(this.session, now);
    this.week = currentWeek(this.weeks, now);
    this.day = this.week.days.find((day) => day?.getTime() === today) ?? firstDay(this.week);
    this.#goToUnsaved();
    this.update(this.card);
  }

  verdictOn(week: Week): Verdict {
    return this.#verdicts.get(week) ?? OPEN;
  }

  get #isLocked(): boolean {
    return this.verdictOn(this.week).isLocked;
  }

  /** Of a day in the week on screen. */
  linesOn(day: Date): readonly Line[] {
    const date = formatDateQor(day);
    const isTyped = this.#typed.value.date === date && !this.#isLocked;
    const typed = isTyped ? this.#typed.value.lines : {};
    return linesOf(dayOn(this.card ?? [], date), this.session, typed);
  }

  /** Of all that is reported for a day, also where the server has several entries for its date. */
  minutesOn(day: Date): number {
    const date = formatDateQor(day);
    const [, ...others] = (this.card ?? []).filter((one) => one.date === date);
    const hours = others.flatMap(({ list }) => list);
    return hours.reduce(
      (total, one) => total + fromFloatHours(one.hours),
      totalOf(this.linesOn(day)),
    );
  }

  get #isUnsaved(): boolean {
    return this.linesOn(this.day).some(({ isUnsaved }) => isUnsaved);
  }

  /** Takes what was typed in a line. */
  enter(key: string, entered: Entered): void {
    const date = formatDateQor(this.day);
    const before = this.#typed.value.date === date ? this.#typed.value.lines : {};
    this.#typed.change({ date, lines: { ...before, [key]: entered } });
    if (!this.#isUnsaved) this.#typed.change(NOTHING);
    this.#redraw();
  }

  /** The client may have ended while hours were typed somewhere. */
  #goToUnsaved(): void {
    const { date } = this.#typed.value;
    for (const week of this.weeks) {
      const day = week.days.find((one) => one && formatDateQor(one) === date);
      if (day && !this.verdictOn(week).isLocked) [this.week, this.day] = [week, day];
    }
  }

  async switchWeek(week: Week | undefined): Promise<void> {
    if (week) await this.cellClicked(firstDay(week), week);
    else await nalert(STRINGS.HISTORY_OOO);
  }

  async cellClicked(day: Date, week = this.week): Promise<void> {
    if (day !== this.day && (await this.mayLeave())) [this.week, this.day] = [week, day];
    // Also for a user who stays: the week that they had chosen goes back.
    this.#redraw();
  }

  /** What isn't saved of the day is saved or dropped; false when the user stays there. */
  async mayLeave(): Promise<boolean> {
    await this.#saving?.catch(() => {});
    if (!this.#isUnsaved) return true;
    const answer = await confirm(STRINGS.SAVE_TIME_CARD, STRINGS.CANCEL_SAVE_BUTTONS);
    if (answer === SAVE) return this.#save(saveDay);
    if (answer === CANCEL) await this.#typed.discard();
    return answer === CANCEL;
  }

  async saveTCard(): Promise<void> {
    if (await this.#save(saveDay)) say('Card data is saved');
  }

  async submitTCard(): Promise<void> {
    if (!(await agrees(STRINGS.SAVE_SUBMIT_TIME_CARD))) return;
    const { week } = this;
    const isSubmitted = await this.#save(
      (day, before, alongside) => submitWeek(day, before, week, alongside),
      async (day, before) =>
        confirmCallsWithoutRefused((await submissionOf(day, before, week)).calls),
    );
    if (isSubmitted) say(STRINGS.CARD_SUBMITTED);
  }

  /** False when it wasn't saved: the user has to mend something first, and was told what, or doesn't want it. */
  async #save(
    save: typeof saveDay,
    isMeant?: (day: TimeCardDay, before: TimeCardDay | undefined) => Promise<boolean>,
  ): Promise<boolean> {
    const lines = this.linesOn(this.day);
    const fault = this.#isLocked ? { text: SUBMITTED_MEANWHILE } : faultIn(lines);
    if (fault) {
      await showFault(fault);
      return false;
    }
    const typed = this.#typed;
    const taken = typed.value;
    const day = toDay(formatDateQor(this.day), lines);
    const before = dayOn(this.card ?? [], day.date);
    if (isMeant && !(await isMeant(day, before))) return false;
    const saving = typed.save(taken, (removal) => save(day, before, [removal]));
    this.#saving = saving;
    const isSaved = await saving;
    this.#redraw();
    return isSaved;
  }

  async addOtherTime(): Promise<void> {
    const lines = this.linesOn(this.day);
    const other = await ask('pageAddOtherTime', {
      types: addable(lines, this.session),
      step: this.session.trackedTimeGranurality,
      reported: totalOf(lines),
    });
    if (!other) return;
    if (this.#isLocked) await nalert(SUBMITTED_MEANWHILE);
    else this.enter(other.id, other);
  }
}

/**
 * The state of the page: the chosen week and day, and what the user can do there. What they type is a draft
 * until it is saved. They are asked about it before they leave the day.
 */
import { agrees, confirm, nalert } from '../../kit/dialogs.ts';
import { getPMO } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { formatDateQor } from '../../core/text/dates.ts';
import { fromFloatHours } from '../../core/text/hours.ts';
import { showFault } from '../../kit/controls/fault.ts';
import { changedFrom, type Draft } from '../../kit/drafts.ts';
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
import { dayOn, type TimeCard, type TimeCardDay, withDays } from '../time-card.ts';
import { judge, OPEN, type Verdict } from '../verdicts.ts';
import { currentWeek, firstDay, makeWeeks, type Week } from '../weeks.ts';

/** The unsaved lines of one day. */
interface TypedDay {
  readonly date: string;
  readonly lines: Typed;
}

export const NOTHING: TypedDay = { date: '', lines: {} };

/** In milliseconds since 1970. */
const startOfDay = (moment: Date) => new Date(moment).setHours(0, 0, 0, 0);

export const isToday = (day: Date) => startOfDay(day) === startOfDay(new Date());

const CANCEL = 1;
const SAVE = 2;

/** Shown if another phone has submitted the week while a question or another page was open here. */
const SUBMITTED_MEANWHILE =
  'This week has been submitted meanwhile. What you have entered is not in it.';

export class Calendar {
  readonly session = getPMO();
  weeks = makeWeeks(this.session, new Date());
  /** Undefined until it was loaded for the first time. */
  card: TimeCard | undefined;
  week = currentWeek(this.weeks, new Date());
  day = firstDay(this.week);

  #today = startOfDay(new Date());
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
   * Shows today's week when the page was left open until another day, or the phone's time zone has changed.
   * Stays on a day with unsaved lines, and only marks today.
   */
  goToToday(): void {
    const now = new Date();
    const today = startOfDay(now);
    if (today === this.#today) return;
    if (this.#isUnsaved) {
      this.#redraw();
      return;
    }
    this.#today = today;
    this.weeks = makeWeeks(this.session, now);
    this.week = currentWeek(this.weeks, now);
    this.day = this.week.days.find((day) => day && isToday(day)) ?? firstDay(this.week);
    this.#goToUnsaved();
    this.update(this.card);
  }

  verdictOn(week: Week): Verdict {
    return this.#verdicts.get(week) ?? OPEN;
  }

  get #isLocked(): boolean {
    return this.verdictOn(this.week).isLocked;
  }

  /** The lines of a day in the chosen week. */
  linesOn(day: Date): readonly Line[] {
    const date = formatDateQor(day);
    const isTyped = this.#typed.value.date === date && !this.#isLocked;
    const typed = isTyped ? this.#typed.value.lines : {};
    return linesOf(dayOn(this.card ?? [], date), this.session, typed);
  }

  /** All time that is reported for a day. The server may have several days of one date. */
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
  enter(key: string, entered: Partial<Entered>): void {
    const date = formatDateQor(this.day);
    const lines = this.#typed.value.date === date ? this.#typed.value.lines : {};
    const { [key]: before, ...others } = lines;
    const typed = { ...before, ...entered };
    const reported = linesOf(dayOn(this.card ?? [], date), this.session, {});
    const saved = reported.find((line) => line.key === key);
    const changed = saved ? changedFrom<Entered>(saved, typed) : typed;
    const isChanged = Object.keys(changed).length > 0;
    this.#typed.change({ date, lines: isChanged ? { ...others, [key]: changed } : others });
    if (!this.#isUnsaved) this.#typed.change(NOTHING);
    this.#redraw();
  }

  /** Shows the day with unsaved lines, if any: the client may have been closed while the user typed. */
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
    // Needed even if the user stays: the choice of a week has to show the present one again.
    this.#redraw();
  }

  /** Asks whether to save unsaved lines or to discard them; false if the user stays on the day. */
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

  /** False if the user has to correct something first, which they are shown, or has decided against it. */
  async #save(
    save: typeof saveDay,
    isConfirmed?: (day: TimeCardDay, before: TimeCardDay | undefined) => Promise<boolean>,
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
    if (isConfirmed && !(await isConfirmed(day, before))) return false;
    const saving = typed.save(taken, (removal) => save(day, before, [removal]));
    this.#saving = saving;
    const isSaved = await saving;
    // The stored day is read a moment later. Until then, another tap would save the hours from before.
    const isOld = dayOn(this.card ?? [], day.date) === before;
    if (isSaved && isOld) this.card = withDays(this.card ?? [], [day]);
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

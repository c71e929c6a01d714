/** The fields for start, duration and expected end of a new impairment: two of them determine the third. */
import { html } from 'lit-html';
import type { Draft } from '../../kit/drafts.ts';
import { isWithin, limitedMoment, limitedSpan } from '../time-fields.ts';
import {
  faultInMoment,
  faultInPlan,
  restorableIn,
  setMinutes,
  setRestored,
  setStart,
  type Times,
} from '../times.ts';
import { earliestStart, NO_TIMES, TIME_FIELDS, type Entered } from './entered.ts';

/** `longest` is the longest duration that the organization allows, in hours. */
export function timesSection(
  typed: Draft<Entered>,
  longest: number,
  enter: (changes: Partial<Entered>) => void,
) {
  /**
   * The times when the user entered the field. All changes there start from these, since a half-typed value
   * must not change the other fields for good.
   */
  let before: Times = NO_TIMES;
  function begin({ currentTarget, relatedTarget }: FocusEvent): void {
    if (isWithin(currentTarget, relatedTarget)) return;
    const { start, minutes, restored } = typed.value;
    before = { start, minutes, restored };
  }
  const set = (times: Times) => enter({ ...NO_TIMES, ...times });
  const reset = () => set(before);

  return () => {
    const { start, minutes, restored } = typed.value;
    const earliest = earliestStart(typed.value);
    const fields = [
      limitedMoment({
        id: TIME_FIELDS.start,
        label: 'START',
        isRequired: true,
        value: start,
        change: (at) =>
          set(at === undefined ? { ...before, start: at } : setStart(before, at, longest)),
        faultIn: (at) => faultInMoment(at, { from: earliest }),
        reset,
      }),
      limitedSpan({
        id: TIME_FIELDS.minutes,
        label: 'EXPECTED DURATION',
        isRequired: true,
        value: minutes,
        change: (span) =>
          set(
            span === undefined
              ? { ...before, minutes: span }
              : setMinutes(before, span, Date.now()),
          ),
        faultIn: faultInPlan,
        reset,
      }),
      limitedMoment({
        id: TIME_FIELDS.restored,
        label: 'EXPECTED RESTORED',
        isRequired: true,
        value: restored,
        change: (at) =>
          set(at === undefined ? { ...before, restored: at } : setRestored(before, at, Date.now())),
        faultIn: (at) => faultInMoment(at, restorableIn(before, earliest, longest)),
        reset,
      }),
    ];
    return fields.map((field) => html`<div @focusin=${begin}>${field}</div>`);
  };
}

/** When a new impairment begins, how long it takes and when it is to be over: of any two the third follows. */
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
import { begunIn, NO_TIMES, TIME_FIELDS, type Entered } from './entered.ts';

/** `longest` is what the organization allows, in hours. */
export function timesSection(
  typed: Draft<Entered>,
  longest: number,
  enter: (changes: Partial<Entered>) => void,
) {
  /** As they stood when the user came to the field: what they come by while typing moves no other for good. */
  let before: Times = NO_TIMES;
  function begin({ currentTarget, relatedTarget }: FocusEvent): void {
    if (isWithin(currentTarget, relatedTarget)) return;
    const { start, minutes, restored } = typed.value;
    before = { start, minutes, restored };
  }
  const set = (times: Times) => enter({ ...NO_TIMES, ...times });
  const refuse = () => set(before);

  return () => {
    const { start, minutes, restored } = typed.value;
    const begun = begunIn(typed.value);
    const fields = [
      limitedMoment({
        id: TIME_FIELDS.start,
        label: 'START',
        isRequired: true,
        value: start,
        change: (at) =>
          set(at === undefined ? { ...before, start: at } : setStart(before, at, longest)),
        faultIn: (at) => faultInMoment(at, { from: begun }),
        refuse,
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
        refuse,
      }),
      limitedMoment({
        id: TIME_FIELDS.restored,
        label: 'EXPECTED RESTORED',
        isRequired: true,
        value: restored,
        change: (at) =>
          set(at === undefined ? { ...before, restored: at } : setRestored(before, at, Date.now())),
        faultIn: (at) => faultInMoment(at, restorableIn(before, begun, longest)),
        refuse,
      }),
    ];
    return fields.map((field) => html`<div @focusin=${begin}>${field}</div>`);
  };
}

/** The page where the user adds time of a type that not every day has, such as a vacation. */
import { html, nothing, render } from 'lit-html';
import { STRINGS } from '../../core/strings/strings.ts';
import type { TimeType } from '../../core/session/session-decode.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { showFault } from '../../kit/controls/fault.ts';
import { duration, faultInDuration } from '../../kit/controls/duration.ts';
import { textField } from '../../kit/controls/fields.ts';
import { discardOnBack } from '../../kit/leaving.ts';
import { newDraft } from '../../kit/new-draft.ts';
import { goBackOne, type Visit } from '../../kit/pages.ts';
import { A_DAY, LONGEST_NOTE, type Entered } from '../day.ts';
import markup from './add-other-time-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageAddOtherTime: {
      /** The types to choose from. */
      readonly types: readonly TimeType[];
      /** The interval between the minutes to choose from. */
      readonly step: number;
      /** The time that the day has so far, in minutes. */
      readonly reported: number;
    };
  }
  interface Answers {
    pageAddOtherTime: Entered & { readonly id: string };
  }
}

const NOTHING = { id: '', minutes: 0, note: '' };

export async function pageAddOtherTimeShown({
  args: { types, step, reported },
  answer,
  signal,
}: Visit<'pageAddOtherTime'>): Promise<void> {
  bindEvent('btnCancelOtherTimeTCard', 'click', goBackOne);
  const [fields, add] = [getDOM('addOtherTimeSection'), getDOM('btnSaveOtherTimeTCard')];

  const entering = { draftKey: 'timecard_other', untouched: NOTHING, content: fields };
  const typed = await newDraft(entering, signal);
  const chosen = () => types.find(({ id }) => id === typed.value.id) ?? types[0]!;
  function enter(changes: Partial<typeof NOTHING>): void {
    typed.change(changes);
    draw();
  }
  function draw(): void {
    const { minutes, note } = typed.value;
    render(
      html`${choice({
        id: 'ddOtherTimeType',
        label: 'TYPE',
        rows: types,
        chosen: chosen(),
        choose: ({ id }) => enter({ id }),
      })}
      ${duration({
        id: 'txtOtherTimeVal',
        label: 'TIME',
        minutes,
        step,
        change: (entered = 0) => enter({ minutes: entered }),
      })}
      ${
        chosen().requireComment
          ? textField({
              id: 'txtOtherTimeComment',
              label: 'NOTE',
              value: note,
              change: (text) => typed.change({ note: text }),
              longest: LONGEST_NOTE,
              lines: 3,
              placeholder: 'Add comment here',
            })
          : nothing
      }`,
      fields,
    );
  }
  draw();

  discardOnBack(typed, signal);
  bindEvent(add, 'click', async () => {
    const { minutes, note } = typed.value;
    const fault = faultInDuration('txtOtherTimeVal', minutes);
    if (fault) return showFault(fault);
    if (reported + minutes > A_DAY) {
      return showFault({ text: STRINGS.CANT_REPORT_MORE_24, field: 'txtOtherTimeVal' });
    }
    const { id, requireComment } = chosen();
    await answer({ id, minutes, note: requireComment ? note : '' });
    return typed.discard();
  });
}

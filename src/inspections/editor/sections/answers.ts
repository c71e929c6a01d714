/** All that is asked: the questions of an inspection, and those in its Details. Back asks what becomes of new answers. */
import { createRef } from 'lit-html/directives/ref.js';
import { agreesToLose } from '../../../core/strings/alerts.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { holdBack } from '../../../kit/leaving.ts';
import { answering } from '../../answering/answering.ts';
import type { Editor, Props } from '../section.ts';
import { details } from './details.ts';
import { questions } from './questions.ts';

export async function answers(editor: Editor) {
  const all = await answering(editor);
  const { typed } = all;
  const pane = createRef();
  let props: Props;
  const [asked, facts] = await Promise.all([questions(editor, all), details(editor, all, pane)]);

  async function giveUp(): Promise<boolean> {
    // What was left in a section that has a page of its own stays there.
    const left = await all.unsaved();
    const isHere = (id: string) =>
      !props.record.isDynamicInspection || props.asked.some((one) => one.id === id);
    const unsaved = left.filter(isHere);
    if (unsaved.length === 0) return true;
    if (!(await agreesToLose(STRINGS.YOU_CAN_LOOSE_DATA))) return false;
    await typed.take(unsaved).discard();
    return true;
  }
  // Pages that lie above this one go back by themselves.
  holdBack(() => !pane.value?.isConnected || giveUp(), editor.signal);

  return {
    content(latest: Props) {
      props = latest;
      return [asked.content(latest), facts(latest)];
    },
    next: (latest: Props) => asked.next(latest),
  };
}

/** The questions of an inspection and of its Details. Back asks before it discards unsaved answers. */
import { createRef } from 'lit-html/directives/ref.js';
import { agreesToLose } from '../../../kit/dialogs.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { holdBack } from '../../../kit/leaving.ts';
import { answering } from '../../answering/answering.ts';
import type { Editor, Props } from '../section.ts';
import { details } from './details.ts';
import { questions } from './questions.ts';

export async function answers(editor: Editor) {
  const inspectionAnswers = await answering(editor);
  const { typed } = inspectionAnswers;
  const pane = createRef();
  let props: Props;
  const [asked, facts] = await Promise.all([
    questions(editor, inspectionAnswers),
    details(editor, inspectionAnswers, pane),
  ]);

  async function discardUnsaved(): Promise<boolean> {
    // Sections with a page of their own keep their unsaved answers.
    const typedIn = await inspectionAnswers.unsaved();
    const isHere = (id: string) =>
      !props.record.isDynamicInspection || props.asked.some((one) => one.id === id);
    const unsaved = typedIn.filter((id) => isHere(id) && !typed.areKeptBelow(id));
    if (unsaved.length === 0) return true;
    if (!(await agreesToLose(STRINGS.YOU_CAN_LOOSE_DATA))) return false;
    await typed.take(unsaved).discard();
    return true;
  }
  // While another page covers this one, Back only closes that page.
  holdBack(() => !pane.value?.isConnected || discardUnsaved(), editor.signal);

  return {
    content(latest: Props) {
      props = latest;
      return [asked.content(latest), facts(latest)];
    },
    next: (latest: Props) => asked.next(latest),
  };
}

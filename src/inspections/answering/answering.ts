/**
 * The answers to one inspection while the user works on it: what is typed in each section, and how it is
 * saved, discarded, or sent when the inspection is completed.
 */
import { confirm, confirmLoss, nalert } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import type { Answers } from '../../forms/question.ts';
import { showFault } from '../../kit/controls/fault.ts';
import { isAbortError } from '../../kit/failures.ts';
import { say, sayNotDone } from '../../kit/news.ts';
import { withNumber } from '../../records/reference.ts';
import { removeMyTasksItem } from '../../records/stored-tasks.ts';
import { confirmWithoutRefused } from '../../records/summary/refused-dependencies.ts';
import { confirmInputLoss } from '../../records/summary/unsaved-input.ts';
import type { Editor, Props } from '../editor/section.ts';
import { isOpen, type Inspection } from '../inspection.ts';
import { inspections } from '../repository.ts';
import { asCompletion, saveAnswers, type Answered } from './changes.ts';
import { wrongIn } from './lacking.ts';
import { readyToComplete, type Screen } from './ready-to-complete.ts';
import { nameOfSection, type AskedSection } from './sections.ts';
import { changedAmong } from './changed.ts';
import { pass, passesAmong } from './passing.ts';
import { typedAnswers } from './typed.ts';

const [DISCARD, SAVE] = [1, 2];
const [KEEP, REPLACE] = [1, 2];

export type Answering = Awaited<ReturnType<typeof answering>>;

export async function answering(editor: Editor) {
  const typed = await typedAnswers(editor);
  let saving: Promise<unknown> = Promise.resolve();

  const changedIn = (sections: readonly AskedSection[]): readonly Answered[] =>
    sections
      .map((section) => ({ section, answers: changedAmong(section.asked, typed.of(section.id)) }))
      .filter(hasAnswers);

  /** Saves the changed answers of these sections; true once they are stored. Then `done` is called. */
  function save(...what: Parameters<typeof saveSections>): Promise<boolean> {
    const saved = saveSections(...what);
    saving = Promise.allSettled([saving, saved]);
    return saved;
  }

  async function saveSections(
    inspection: Inspection,
    sections: readonly AskedSection[],
    done: () => void = () => {},
  ): Promise<boolean> {
    const fault = wrongIn(sections, typed);
    if (fault) {
      await showFault(fault);
      return false;
    }
    const answered = changedIn(sections);
    const taken = typed.take(sections.map(({ id }) => id));
    if (answered.length > 0) {
      const { write, alongside } = saveAnswers(inspection, answered);
      const isSaved = await taken.save(idsOf(answered), (removal) =>
        editor.save(write, [...alongside, ...removal]),
      );
      if (!isSaved) return false;
    }
    done();
    await taken.discard();
    editor.redraw();
    say('Answers saved');
    return true;
  }

  /** The sections with unsaved answers, once a save under way is done. */
  async function unsaved(): Promise<readonly string[]> {
    await saving;
    return typed.unsaved();
  }

  /**
   * Asks whether to save a section's answers before another section opens. False if the user stays, or has to
   * correct something first.
   */
  async function settle(inspection: Inspection, section: AskedSection): Promise<boolean> {
    // Nothing can be saved in a closed inspection. What is typed stays, so that it can be read.
    if (!isOpen(inspection) || !(await unsaved()).includes(section.id)) return true;
    const name = nameOfSection(section, inspection);
    const choice = await confirm(`${STRINGS.SAVE_WORK}${name}'?`, STRINGS.DISCARD_SAVE_BUTTONS);
    if (choice === SAVE) return save(inspection, [section]);
    if (choice !== DISCARD) return false;
    await typed.take([section.id]).discard();
    return true;
  }

  /** Answers Pass wherever a question allows it. Other answers are replaced only if the user agrees. */
  async function passAll(inspection: Inspection, sections: readonly AskedSection[]): Promise<void> {
    await typed.openAll();
    const passable = sections.flatMap((section) =>
      passesAmong(section.asked, typed.of(section.id)).map((one) => ({ ...one, section })),
    );
    if (passable.length === 0) return nalert(STRINGS.NOTHING_TO_PASS);
    const isAsked = passable.some(({ isOther }) => isOther);
    const choice = isAsked
      ? await confirmLoss(STRINGS.OTHER_THAN_PASS, STRINGS.KEEP_REPLACE_BUTTONS)
      : KEEP;
    const chosen = passable.filter(
      ({ isOther }) => choice === REPLACE || (choice === KEEP && !isOther),
    );
    if (chosen.length === 0) return;
    const passed = [...Map.groupBy(chosen, ({ section }) => section)].map(([section, passes]) => ({
      section,
      answers: Object.assign({}, ...passes.map(({ answers }) => answers)) as Answers,
    }));
    const { write, alongside } = pass(inspection, passed);
    await editor.save(write, alongside);
    for (const { section, answers } of passed) typed.drop(section.id, answers);
    editor.redraw();
    say(chosen.length === passable.length ? 'All passed' : 'All others passed');
  }

  /**
   * Completes the inspection with the unsaved answers of all sections; true once that is saved. It isn't if
   * something is missing, or if the user turns to something else before that is known.
   */
  async function complete(props: Props, screen: Screen): Promise<boolean> {
    await saving;
    const checking = readyToComplete(props, typed, screen, editor.signal);
    const ready = await checking.catch((error: unknown) => {
      if (!isAbortError(error)) throw error;
      sayNotDone(`Not completed: ${nameOf(props.record)}`);
    });
    const givenUp = ready && (await confirmInputLoss(editor.draftKey, typed.keys()));
    if (!givenUp) return false;

    const { inspection, sections } = ready;
    const answered = changedIn(sections);
    const last = inspection.isDynamicInspection
      ? answered.filter(({ section }) => screen.shown.includes(section.id))
      : answered;
    const saved = [
      // In a call of their own the answers arrive even if the server refuses the completion.
      ...(answered.length > 0 ? [saveAnswers(inspection, answered)] : []),
      asCompletion(saveAnswers(inspection, last)),
    ];
    const writes = saved.map(({ write }) => write);
    if (!(await confirmWithoutRefused(inspections, inspection, writes))) return false;
    const taken = typed.take();
    const isSaved = await taken.save(idsOf(answered), (removal) =>
      editor.save(writes, [
        ...saved.flatMap(({ alongside }) => alongside),
        ...removal,
        ...givenUp.removal,
        removeMyTasksItem(inspection),
      ]),
    );
    if (!isSaved) return false;
    await Promise.all([taken.discard(), givenUp.discard()]);
    say(`Completed: ${nameOf(inspection)}`);
    return true;
  }

  return { typed, unsaved, save, settle, passAll, complete };
}

const idsOf = (answered: readonly Answered[]) => answered.map(({ section }) => section.id);
const nameOf = (inspection: Inspection) => withNumber(inspection.inspectionTitle, inspection);
const hasAnswers = ({ answers }: Answered) => Object.keys(answers).length > 0;

/**
 * The answers to one inspection while the user works on it: what is typed in each section, and how it is
 * saved, discarded, or sent when the inspection is completed.
 */
import { CONST } from '../../core/constants.ts';
import { hasCalls } from '../../core/queue/queue.ts';
import { isOnline } from '../../core/requests/online.ts';
import { confirm, confirmLoss, nalert } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import type { Answers } from '../../forms/question.ts';
import { showFault } from '../../kit/controls/fault.ts';
import { say, sayWhile } from '../../kit/news.ts';
import { withNumber } from '../../records/reference.ts';
import { removeMyTasksItem } from '../../records/stored-tasks.ts';
import { confirmWithoutRefused } from '../../records/summary/refused-dependencies.ts';
import { agreesToLeaveInput } from '../../records/summary/unsaved-input.ts';
import { quietly } from '../../sync/engine/failure.ts';
import { pause } from '../../sync/engine/abortable.ts';
import { offersOf } from '../editor/offers.ts';
import type { Editor, Props } from '../editor/section.ts';
import { isOpen, sayClosed, type Inspection } from '../inspection.ts';
import { renewSection, updateSingleInspection } from '../loaders.ts';
import { inspections } from '../repository.ts';
import { asCompletion, saveAnswers, type Answered } from './changes.ts';
import { lackingIn, incompleteBesides, wrongIn } from './lacking.ts';
import { allSections, nameOfSection, type AskedSection } from './sections.ts';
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

  /**
   * Saves the changed answers of these sections; true once they are stored. `done` is called before the
   * screen shows them.
   */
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
    // Storing answers redraws the screen; if there are none, it has to be done here.
    if (answered.length === 0) editor.redraw();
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
    say(chosen.length === passable.length ? 'All passed' : 'All others passed');
  }

  /**
   * Reads what colleagues have answered meanwhile. Pending calls are sent first: the server's copy would lack
   * the user's own answers.
   */
  async function refreshAnswers(
    { serviceRequestId: id }: Inspection,
    here?: string,
  ): Promise<void> {
    const { signal } = editor;
    const refresh = async () => {
      await hasCalls();
      await (here ? renewSection(id, here, signal) : updateSingleInspection(id, signal));
    };
    const refreshed = Promise.race([refresh(), pause(CONST.TEN_SECONDS, signal)]);
    await sayWhile('Looking for what colleagues have answered', quietly(refreshed));
  }

  /**
   * Completes the inspection with the unsaved answers of all sections; true once that is saved. `here` is the
   * section that it is completed from: if others are incomplete, their names are shown. Otherwise `lead`
   * opens the section with the first fault before that is shown.
   */
  async function complete(
    props: Props,
    lead: (sectionId: string) => unknown,
    here?: string,
    isRefreshed = false,
  ): Promise<boolean> {
    await saving;
    // The props may be older than what was saved a moment ago.
    const record = (await inspections.read(props.record.serviceRequestId)) ?? props.record;
    if (!isOpen(record)) {
      await nalert(sayClosed(record));
      return false;
    }
    const { close } = offersOf({ ...props, record });
    if (close !== 'ready') {
      await nalert(
        close === 'awaitsBuilding'
          ? STRINGS.INSP_AWAITS_BUILDING
          : STRINGS.CANT_COMPLETE_INSP_WITHOUT_TIMER,
      );
      return false;
    }
    const [all] = await Promise.all([allSections(record), typed.openAll()]);
    const lacking = lackingIn(record, all, typed);
    if (lacking && !isRefreshed && isOnline()) {
      await refreshAnswers(record, here);
      // The user may have left the page meanwhile.
      return !editor.signal.aborted && complete(props, lead, here, true);
    }
    const incomplete = here ? incompleteBesides(here, record, all, typed) : [];
    if (incomplete.length > 0) {
      await nalert([STRINGS.OTHERS_OPEN, ...incomplete].join('\n'));
      return false;
    }
    if (lacking) {
      await typed.open(lacking.sectionId);
      await lead(lacking.sectionId);
      await showFault(lacking);
      return false;
    }
    if (!(await agreesToLeaveInput(editor.draftKey, typed.keys()))) return false;

    const answered = changedIn(all.sections);
    const last = answered.filter(({ section }) => !here || section.id === here);
    const saved = [
      // In a call of their own the answers arrive even if the server refuses the completion.
      ...(answered.length > 0 ? [saveAnswers(record, answered)] : []),
      asCompletion(saveAnswers(record, last)),
    ];
    const writes = saved.map(({ write }) => write);
    if (!(await confirmWithoutRefused(inspections, record, writes))) return false;
    const taken = typed.take();
    const isSaved = await taken.save(idsOf(answered), (removal) =>
      editor.save(writes, [
        ...saved.flatMap(({ alongside }) => alongside),
        ...removal,
        removeMyTasksItem(record),
      ]),
    );
    if (!isSaved) return false;
    await taken.discard();
    say(`Completed: ${withNumber(record.inspectionTitle, record)}`);
    return true;
  }

  return { typed, unsaved, save, settle, passAll, complete };
}

const idsOf = (answered: readonly Answered[]) => answered.map(({ section }) => section.id);
const hasAnswers = ({ answers }: Answered) => Object.keys(answers).length > 0;

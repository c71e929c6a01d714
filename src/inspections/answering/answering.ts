/**
 * The answers to one inspection while the user works on it: what they type in each section, and how that is
 * saved, given up, or sent with the end.
 */
import { CONST } from '../../core/constants.ts';
import { hasCalls } from '../../core/queue/queue.ts';
import { isOnline } from '../../core/requests/online.ts';
import { confirm, confirmLoss, nalert } from '../../core/strings/alerts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import type { Answers } from '../../forms/question.ts';
import { showFault } from '../../kit/controls/fault.ts';
import { say, sayWhile } from '../../kit/news.ts';
import { withNumber } from '../../records/reference.ts';
import { removeMyTasksItem } from '../../records/stored-tasks.ts';
import { confirmWithoutRefused } from '../../records/summary/refused-dependencies.ts';
import { agreesToLeaveInput } from '../../records/summary/unsaved-input.ts';
import { quietly } from '../../sync/engine/failure.ts';
import { pause } from '../../sync/engine/pause.ts';
import { offersOf } from '../editor/offers.ts';
import type { Editor, Props } from '../editor/section.ts';
import { isOpen, sayOver, type Inspection } from '../inspection.ts';
import { renewSection, updateSingleInspection } from '../loaders.ts';
import { inspections } from '../repository.ts';
import { complete, saveAnswers, type Answered } from './changes.ts';
import { lackingIn, openBeside, wrongIn } from './lacking.ts';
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

  const newIn = (sections: readonly AskedSection[]): readonly Answered[] =>
    sections
      .map((section) => ({ section, answers: changedAmong(section.asked, typed.of(section.id)) }))
      .filter(hasAnswers);

  /** True once all that is new in these sections is saved; `done` comes before the screen shows it. */
  function save(...what: Parameters<typeof keep>): Promise<boolean> {
    const kept = keep(...what);
    saving = Promise.allSettled([saving, kept]);
    return kept;
  }

  async function keep(
    inspection: Inspection,
    sections: readonly AskedSection[],
    done: () => void = () => {},
  ): Promise<boolean> {
    const fault = wrongIn(sections, typed);
    if (fault) {
      await showFault(fault);
      return false;
    }
    const answered = newIn(sections);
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
    // What was saved draws itself.
    if (answered.length === 0) editor.redraw();
    say('Answers saved');
    return true;
  }

  /** What the user has typed and not saved, by section; what is just being saved is none of it. */
  async function unsaved(): Promise<readonly string[]> {
    await saving;
    return typed.unsaved();
  }

  /** Before another section takes its place: false when the user stays, or has to mend something. */
  async function settle(inspection: Inspection, section: AskedSection): Promise<boolean> {
    // Once somebody has ended it, nothing can be saved: what is typed stays there to be read.
    if (!isOpen(inspection) || !(await unsaved()).includes(section.id)) return true;
    const name = nameOfSection(section, inspection);
    const choice = await confirm(`${STRINGS.SAVE_WORK}${name}'?`, STRINGS.DISCARD_SAVE_BUTTONS);
    if (choice === SAVE) return save(inspection, [section]);
    if (choice !== DISCARD) return false;
    await typed.take([section.id]).discard();
    return true;
  }

  /** Other answers stay, unless the user wants them replaced. */
  async function passAll(inspection: Inspection, sections: readonly AskedSection[]): Promise<void> {
    await typed.gather();
    const all = sections.flatMap((section) =>
      passesAmong(section.asked, typed.of(section.id)).map((one) => ({ ...one, section })),
    );
    if (all.length === 0) return nalert(STRINGS.NOTHING_TO_PASS);
    const isAsked = all.some(({ isOther }) => isOther);
    const choice = isAsked
      ? await confirmLoss(STRINGS.OTHER_THAN_PASS, STRINGS.KEEP_REPLACE_BUTTONS)
      : KEEP;
    const meant = all.filter(({ isOther }) => choice === REPLACE || (choice === KEEP && !isOther));
    if (meant.length === 0) return;
    const passed = [...Map.groupBy(meant, ({ section }) => section)].map(([section, passes]) => ({
      section,
      answers: Object.assign({}, ...passes.map(({ answers }) => answers)) as Answers,
    }));
    const { write, alongside } = pass(inspection, passed);
    await editor.save(write, alongside);
    for (const { section, answers } of passed) typed.drop(section.id, answers);
    say(meant.length === all.length ? 'All passed' : 'All others passed');
  }

  /** What colleagues have answered meanwhile. While own answers are on their way, the server's copy would lack them. */
  async function bringAnswers({ serviceRequestId: id }: Inspection, here?: string): Promise<void> {
    const { signal } = editor;
    const bring = async () => {
      await hasCalls();
      await (here ? renewSection(id, here, signal) : updateSingleInspection(id, signal));
    };
    const brought = Promise.race([bring(), pause(CONST.TEN_SECONDS, signal)]);
    await sayWhile('Looking for what colleagues have answered', quietly(brought));
  }

  /**
   * Ends the inspection with all that was typed, wherever; `here` is the section that it is ended from. While
   * others are open it says which, and leads nowhere: more is to be done in them than to mend one answer. Else
   * what has to be mended first is told, after `lead` has opened its section. True once it is ended.
   */
  async function end(
    props: Props,
    lead: (sectionId: string) => unknown,
    here?: string,
    isRenewed = false,
  ): Promise<boolean> {
    await saving;
    // The screen may not show yet what was saved a moment ago.
    const record = (await inspections.read(props.record.serviceRequestId)) ?? props.record;
    if (!isOpen(record)) {
      await nalert(sayOver(record));
      return false;
    }
    const { end: offered } = offersOf({ ...props, record });
    if (offered !== 'open') {
      await nalert(
        offered === 'unknown'
          ? STRINGS.INSP_AWAITS_BUILDING
          : STRINGS.CANT_COMPLETE_INSP_WITHOUT_TIMER,
      );
      return false;
    }
    const [all] = await Promise.all([allSections(record), typed.gather()]);
    const lacking = lackingIn(record, all, typed);
    if (lacking && !isRenewed && isOnline()) {
      await bringAnswers(record, here);
      // Who has turned to another page meanwhile is busy there.
      return !editor.signal.aborted && end(props, lead, here, true);
    }
    const others = here ? openBeside(here, record, all, typed) : [];
    if (others.length > 0) {
      await nalert([STRINGS.OTHERS_OPEN, ...others].join('\n'));
      return false;
    }
    if (lacking) {
      await typed.open(lacking.sectionId);
      await lead(lacking.sectionId);
      await showFault(lacking);
      return false;
    }
    if (!(await agreesToLeaveInput(editor.draftKey, typed.keys()))) return false;

    const answered = newIn(all.sections);
    const last = answered.filter(({ section }) => !here || section.id === here);
    const saved = [
      // They are safe then, whatever the server says to the end.
      ...(answered.length > 0 ? [saveAnswers(record, answered)] : []),
      complete(saveAnswers(record, last)),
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

  return { typed, unsaved, save, settle, passAll, end };
}

const idsOf = (answered: readonly Answered[]) => answered.map(({ section }) => section.id);
const hasAnswers = ({ answers }: Answered) => Object.keys(answers).length > 0;

/**
 * Questions that a page asks before the user leaves it, such as whether to discard what they have entered
 * there. If one is answered with no, the user stays.
 */
import { STRINGS } from '../core/strings/strings.ts';
import { agreesToLose } from './dialogs.ts';
import { holdPhone } from './phone-back.ts';

type Question = () => boolean | Promise<boolean>;
/** `back` includes the phone's own Back; `elsewhere` is any other way, such as a tab. */
type Direction = 'back' | 'elsewhere';

const questions: Record<Direction, readonly Question[]> = { back: [], elsewhere: [] };
let asking: Promise<boolean> | undefined;

/**
 * Asks this question before Back, the phone's own included; with false the user stays. The latest question is
 * asked first.
 */
export function holdBack(question: Question, signal: AbortSignal): void {
  hold('back', question, signal);
}

/** The same before the user goes elsewhere, such as by a tab. Also asked on pages opened from this one. */
export function holdElsewhere(question: Question, signal: AbortSignal): void {
  hold('elsewhere', question, signal);
}

interface Typed {
  readonly isUnsaved: boolean;
  discard(): Promise<void>;
}

/**
 * For a page where Back means Cancel: discards what was typed, if the user agrees. The signal is that of the
 * visit, since Back on a page above this one closes only that.
 */
export function discardOnBack(typed: Typed, signal: AbortSignal): void {
  holdBack(() => mayDiscard(typed), signal);
}

/** Asks before it discards what was typed; false if the user would rather keep it. */
export async function mayDiscard(typed: Typed): Promise<boolean> {
  const { PREV_DATA_LOST, CANCEL_YES_BUTTONS } = STRINGS;
  if (typed.isUnsaved && !(await agreesToLose(PREV_DATA_LOST, CANCEL_YES_BUTTONS))) return false;
  await typed.discard();
  return true;
}

function hold(direction: Direction, question: Question, signal: AbortSignal): void {
  if (signal.aborted) return;
  const change = (all: readonly Question[]) => {
    questions[direction] = all;
    holdPhone(questions.back.length > 0);
  };
  change([question, ...questions[direction]]);
  signal.addEventListener('abort', () =>
    change(questions[direction].filter((other) => other !== question)),
  );
}

/** Whether there is something to ask before Back, or the user is being asked. */
export const isHeld = () => asking !== undefined || questions.back.length > 0;

/** Resolves once the user has answered what they are being asked. */
export async function whenAnswered(): Promise<void> {
  await asking?.catch(() => {});
}

/** Asks all questions in turn. `visit` ends when another page comes on screen meanwhile. */
export async function mayLeave(direction: Direction, visit: AbortSignal): Promise<boolean> {
  if (asking) return false;
  asking = askAll(questions[direction]);
  try {
    return (await asking) && !visit.aborted;
  } finally {
    asking = undefined;
  }
}

async function askAll(all: readonly Question[]): Promise<boolean> {
  for (const question of all) if (!(await question())) return false;
  return true;
}

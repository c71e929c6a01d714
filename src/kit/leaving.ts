/**
 * What is asked before the user leaves a page, such as whether to give up what they have entered there.
 * With a no they stay.
 */
import { holdPhone } from './phone-back.ts';

type Question = () => boolean | Promise<boolean>;
/** By Back, the phone's too, or elsewhere, such as by a tab. */
type Direction = 'back' | 'elsewhere';

const questions: Record<Direction, readonly Question[]> = { back: [], elsewhere: [] };
let asking = false;

/**
 * Lets a page hold Back, the phone's too, until its question is answered: with false the user stays.
 * Of several the latest is asked first.
 */
export function holdBack(question: Question, signal: AbortSignal): void {
  hold('back', question, signal);
}

/** The same for whatever leads elsewhere, such as the tabs; pages that lie above are held, too. */
export function holdElsewhere(question: Question, signal: AbortSignal): void {
  hold('elsewhere', question, signal);
}

/** For a page on which Back means Cancel: who cancels doesn't want what was typed either. */
export function discardOnBack(typed: { discard(): Promise<void> }, signal: AbortSignal): void {
  const discard = async () => {
    await typed.discard();
    return true;
  };
  holdBack(discard, signal);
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
export const isHeld = () => asking || questions.back.length > 0;

/** Asks all questions in turn; `visit` ends when the user turns to another page. */
export async function mayLeave(direction: Direction, visit: AbortSignal): Promise<boolean> {
  if (asking) return false;
  asking = true;
  try {
    for (const question of questions[direction]) {
      if (!(await question())) return false;
    }
    return !visit.aborted;
  } finally {
    asking = false;
  }
}

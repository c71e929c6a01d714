/**
 * What an answer of the server's means. Only here is one judged; what follows from it is for whoever
 * has asked. A status of 200 alone says little: error pages carry it too.
 */
import { flag } from '../text/decode.ts';
import type { RequestFailure } from './failure.ts';
import { parse } from './json.ts';

export type Verdict =
  /** It has done, or given, what it was asked for. */
  | 'accepted'
  /** It says no: to this, or to all that comes with a session that has died. */
  | 'rejected'
  /** It doesn't know the session, or doesn't let it do this. */
  | 'dead session'
  /** Something is wrong with it or on the way there, perhaps for hours; or with what it was asked. */
  | 'trouble'
  /** There was no answer. */
  | 'no network';

/** Too much for the server: it would never be taken. */
const TOO_LARGE: readonly number[] = [413, 414, 431];
const NOT_ALLOWED: readonly number[] = [401, 403];

/** In characters; a list of thousands is not read only to see that it is no denial. */
const LONGEST_NO = 10_000;

/** Judges a reply, or the failure that came in its place. What is said to a change is read however long it is. */
export function judge(answer: string | RequestFailure, longestNo = LONGEST_NO): Verdict {
  if (typeof answer !== 'string') return judgeStatus(answer.status);
  if (answer.length > longestNo) return /^\s*[[{"]/.test(answer) ? 'accepted' : 'trouble';
  const json = parse(answer);
  if (json === undefined) return 'trouble';
  return isDenied(json) ? 'rejected' : 'accepted';
}

function judgeStatus(status: number): Verdict {
  if (status === 0) return 'no network';
  if (TOO_LARGE.includes(status)) return 'rejected';
  return NOT_ALLOWED.includes(status) ? 'dead session' : 'trouble';
}

/** Whether the server itself has answered, be it with a no. */
export const isAnswer = (verdict: Verdict): boolean =>
  verdict === 'accepted' || verdict === 'rejected';

export function isDenied(json: unknown): boolean {
  return isObject(json) && 'success' in json && !flag(json.success);
}

export const isObject = (json: unknown): json is object =>
  typeof json === 'object' && json !== null;

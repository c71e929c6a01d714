/**
 * Decides what a reply of the server means, for all callers; what follows from it is up to them. Status 200
 * alone doesn't mean success, since error pages have it, too.
 */
import { flag, record } from '../text/decode.ts';
import type { RequestFailure } from './failure.ts';
import { parse } from './json.ts';

export type Verdict =
  /** The server has done what the request asked for. */
  | 'accepted'
  /** The server says no: to this request, or to all requests of a session that has expired. */
  | 'rejected'
  /** The server doesn't know the session, or doesn't allow it this request. */
  | 'dead session'
  /** The server or a proxy fails, perhaps for hours, or can't handle this request. */
  | 'trouble'
  /** There was no reply. */
  | 'no network';

/** The request is too large, so the server would never accept it. */
const TOO_LARGE: readonly number[] = [413, 414, 431];
const NOT_ALLOWED: readonly number[] = [401, 403];

/** In characters. A longer reply is no rejection, so a list of thousands isn't parsed to find out. */
const LONGEST_NO = 10_000;

/** Judges a reply, or the failure that came instead. For the reply to a change, `longestNo` is `Infinity`. */
export function judge(answer: string | RequestFailure, longestNo = LONGEST_NO): Verdict {
  if (typeof answer !== 'string') return judgeStatus(answer.status);
  if (answer.length > longestNo) return /^\s*[[{"]/.test(answer) ? 'accepted' : 'trouble';
  const json = parse(answer);
  if (json === undefined) return 'trouble';
  return isDenied(json) ? 'rejected' : 'accepted';
}

/** Whether a reply that can't be read is a page, such as that of a log-in, or was cut off on its way. */
export const isErrorPage = (reply: string): boolean => /^\s*[[{"]|<(!doctype\s+)?html/i.test(reply);

function judgeStatus(status: number): Verdict {
  if (status === 0) return 'no network';
  if (TOO_LARGE.includes(status)) return 'rejected';
  return NOT_ALLOWED.includes(status) ? 'dead session' : 'trouble';
}

/** Whether the server works: it has replied, be it with a no. */
export const isAnswer = (verdict: Verdict): boolean =>
  verdict === 'accepted' || verdict === 'rejected';

/** A reply that doesn't say whether it is a success is one. */
export const isDenied = (json: unknown): boolean => !flag(record(json)['success'], true);

export const isObject = (json: unknown): json is object =>
  typeof json === 'object' && json !== null;

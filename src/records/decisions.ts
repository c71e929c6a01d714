/**
 * Decisions about a task: to hold it, to assign it, to close it. While one waits on a phone, others may decide,
 * too. So each decision names what it was based on, and is compared with the server's record before it is sent:
 * a task that others have closed stays closed, and is not taken from whoever has it by then.
 */
import type { Merge } from '../core/queue/sending/merge.ts';
import type { Conflict } from '../core/queue/sending/rebase.ts';
import type { QueuedWrite } from '../core/queue/write.ts';
import type { Parameters } from '../core/requests/builders.ts';
import { getPMO } from '../core/session/session.ts';
import type { Named } from '../core/text/decode.ts';
import { LONGEST_SUMMARY } from './summary/summary-rules.ts';

interface Decided {
  readonly isOpen: boolean;
  readonly status: string;
  readonly assignee: Named;
  readonly workSummary: string;
}

/** What decisions are based on: parameters that are only compared. */
export const BASIS = ['status', 'assignee'] as const;

type Decision = Pick<QueuedWrite, 'base' | 'parameters'>;

export const conflictWith = (server: Decided, decision: Decision): Conflict | undefined =>
  endedSince(server, decision) ?? handedOnSince(server, decision);

/** What others have completed can still be closed: then both summaries stay. */
export const mayStillClose = (present: string, wanted: unknown) =>
  present === 'Completed' && wanted === 'Closed';

/** Others have closed, completed or cancelled the task. */
function endedSince(
  { isOpen, status, workSummary }: Decided,
  { base = {}, parameters }: Decision,
): Conflict | undefined {
  if (isOpen || !('status' in base)) return undefined;
  const mayGoOn = status === base['status'] || mayStillClose(status, parameters['qorsrstatus']);
  const hasRoom = fits(joinSummaries({ workSummary }, base, parameters));
  if (mayGoOn && hasRoom) return undefined;
  // If the user's summary is there already, nothing is left to send: they completed the record with it before, or
  // it has arrived and only the answer was lost.
  const known = [{ workSummary }, base].map(summaryIn);
  const isSettled = 'workSummary' in parameters && known.includes(summaryIn(parameters));
  return { words: `It is ${status.toLowerCase()} already.`, isSettled };
}

function handedOnSince(
  { assignee }: Decided,
  { base = {}, parameters }: Decision,
): Conflict | undefined {
  const { prm_assign_to: wanted } = parameters;
  // Whoever acknowledges a task must have it themselves, whoever had it before they took it.
  const expected = wanted === undefined ? [getPMO().lprty] : [base['assignee'], wanted].map(String);
  if (!('assignee' in base) || expected.includes(assignee.id)) return undefined;
  return { words: `${assignee.name.trim() || 'Nobody'} has it now.` };
}

const summaryIn = ({ workSummary }: Parameters) => workSummary && String(workSummary).trim();

const fits = (summary: string) => summary.length <= LONGEST_SUMMARY;

/** What others have written, and below it the user's own words; '' unless both have written something new. */
function joinSummaries(server: Parameters, base: Parameters, own: Parameters): string {
  const [before, theirs, ours] = [base, server, own].map(summaryIn);
  const areBothNew = theirs && ours && new Set([before, theirs, ours]).size === 3;
  // If the user has only added to theirs, those stand there already.
  return areBothNew && !ours.startsWith(theirs) ? `${theirs}\n${ours}` : '';
}

/** If others have completed a task that the user closes, it keeps both summaries. */
export const keepingSummaries =
  (merge: Merge): Merge =>
  (server, base, own) => {
    const merged = merge(server, base, own);
    const workSummary = joinSummaries(server, base, own);
    return merged && workSummary && fits(workSummary) ? { ...merged, workSummary } : merged;
  };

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

export function conflictWith(
  { isOpen, status, assignee, workSummary }: Decided,
  { base = {}, parameters }: Pick<QueuedWrite, 'base' | 'parameters'>,
): Conflict | undefined {
  const { qorsrstatus: wanted, prm_assign_to: to } = parameters;
  // The summaries of both stay, so the user's becomes a comment if there is no room for it.
  const hasRoom = isSummary(joinSummaries({ workSummary }, base, parameters));
  const isChangedSince = status !== base['status'] || !hasRoom;
  const mayStillClose = wanted === 'Closed' && status === 'Completed' && hasRoom;
  if ('status' in base && !isOpen && isChangedSince && !mayStillClose) {
    // An earlier answer may have been lost, or it may be the summary of the user's own completion.
    const known = [{ workSummary }, base].map(summaryIn);
    const isSettled = 'workSummary' in parameters && known.includes(summaryIn(parameters));
    return { words: `It is ${status.toLowerCase()} already.`, isSettled };
  }
  // Whoever acknowledges a task has it themselves.
  const expected = [base['assignee'], to ?? getPMO().lprty].map(String);
  const isHandedOn = 'assignee' in base && !expected.includes(assignee.id);
  return isHandedOn ? { words: `${assignee.name.trim() || 'Nobody'} has it now.` } : undefined;
}

const summaryIn = ({ workSummary }: Parameters) => workSummary && String(workSummary).trim();

const isSummary = (text: string) => text.length <= LONGEST_SUMMARY;

/** What others have written, and below it the user's own words; '' unless there are both. */
function joinSummaries(server: Parameters, base: Parameters, own: Parameters): string {
  const [before, theirs, ours] = [base, server, own].map(summaryIn);
  const areTwo = theirs && ours && new Set([before, theirs, ours]).size === 3;
  return areTwo ? `${theirs}\n${ours}` : '';
}

/** If others have completed a task that the user closes, it keeps both summaries. */
export const keepingSummaries =
  (merge: Merge): Merge =>
  (server, base, own) => {
    const merged = merge(server, base, own);
    const workSummary = joinSummaries(server, base, own);
    return merged && workSummary && isSummary(workSummary) ? { ...merged, workSummary } : merged;
  };

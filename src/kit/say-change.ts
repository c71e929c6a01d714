/** Puts a queued change into the user's words, and what the server has said about it. */
import type { QueueCallInfo, RefusedCallInfo } from '../core/queue/queue.ts';
import { quote } from '../core/queue/subject.ts';
import type { QueuedWrite } from '../core/queue/write.ts';
import { RequestFailure } from '../core/requests/failure.ts';
import { messageOf } from '../core/requests/reply.ts';
import { judge } from '../core/requests/verdict.ts';
import { NAMED, nameOfChange, WITHOUT_USER_TEXT } from '../core/strings/changes.ts';
import { STRINGS } from '../core/strings/strings.ts';

interface Change extends Pick<QueueCallInfo, 'subTT' | 'fsbmt' | 'subject' | 'creates'> {
  readonly write:
    | Pick<QueuedWrite, 'parameters' | 'creates' | 'enclosed' | 'formValues'>
    | undefined;
}

/** Such as: Comment “Valve shut”. A change that has no name here goes by the server's name for it. */
export function sayWhat({ subTT, fsbmt, write }: Omit<Change, 'subject'>): string {
  if (!write) return 'A change';
  const { comment, histnote, submitted } = write.parameters;
  const [[, name] = []] = (NAMED.includes(fsbmt) && write.formValues) || [];
  const words = String(
    name ?? (WITHOUT_USER_TEXT.includes(fsbmt) ? '' : comment || histnote || ''),
  );
  const isSignature = write.enclosed && 'signature' in write.enclosed;
  const called = isSignature ? 'Signature' : (nameOfChange(fsbmt) ?? (fsbmt || subTT));
  const what = String(submitted) === '1' ? 'Submitted hours' : called;
  return words.trim() ? `${what} ${quote(words)}` : what;
}

/** Such as: Comment “Valve shut” for work order 48201. */
export function sayChange(info: Change): string {
  const { subject, write, creates = write?.creates } = info;
  if (creates && subject) return `New ${subject}`;
  const about = write?.parameters['labor_date'] || subject;
  return about ? `${sayWhat(info)} for ${String(about)}` : sayWhat(info);
}

/** Why the server has refused the change: its own message, or else what the status means. */
export function sayReason({ serverResponse = '', status }: Partial<RefusedCallInfo>): string {
  const words = messageOf(serverResponse);
  if (words || status === undefined) return words;
  if (status === 0) return STRINGS.NOT_SENT;
  const isTooLarge = judge(new RequestFailure('refused', status)) === 'rejected';
  return isTooLarge ? STRINGS.LIMIT_LOW : `${STRINGS.SERVER_ERROR}${status}`;
}

/** The change with the reason, where there is one. */
export function sayRefusal(call: QueueCallInfo): string {
  return [sayChange(call), sayReason(call)].filter(Boolean).join(': ');
}

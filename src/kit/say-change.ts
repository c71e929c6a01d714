/** A queued change in the user's words, and what the server says to it. */
import type { QueueCallInfo } from '../core/queue/queue.ts';
import { messageOf } from '../core/requests/reply.ts';
import { CHANGES, RECORDS } from '../core/strings/changes.ts';

const LONGEST_QUOTE = 60;

/** Comment “Valve shut” for work order 48201. What has no words of its own goes by the server's names. */
export function sayChange({ subTT, fsbmt, call }: QueueCallInfo): string {
  if (!call) return 'A change that this phone can’t read any more';
  const { sr, extMappingJSON, comment, histnote, labor_date: day } = call.parameters;
  const words = comment || histnote;
  const quote = words ? ` “${shorten(String(words).trim())}”` : '';
  const isSignature = call.enclosed && 'signature' in call.enclosed;
  const change = `${isSignature ? 'Signature' : (CHANGES[fsbmt] ?? (fsbmt || subTT))}${quote}`;
  if (day) return `${change} for ${String(day)}`;
  const kind = RECORDS[fsbmt] ?? RECORDS[subTT];
  if (!kind) return change;
  if (call.creates) return `New ${kind}`;
  if (!sr && !extMappingJSON) return change;
  return `${change} for ${sr ? `${kind} ${String(sr)}` : `the ${kind} made on this phone`}`;
}

const shorten = (text: string) =>
  text.length > LONGEST_QUOTE ? `${text.slice(0, LONGEST_QUOTE)}…` : text;

/** The same with the server's reason, where it gave one. */
export function sayRefusal(call: QueueCallInfo): string {
  return [sayChange(call), messageOf(call.serverResponse ?? '')].filter(Boolean).join(': ');
}

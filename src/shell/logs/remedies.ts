/**
 * What the user can do about a change that the server doesn't have: send a refused one once more, or delete
 * any of them together with its dependents.
 */
import { html, nothing } from 'lit-html';
import {
  delTransact,
  getDependents,
  getRefusedCalls,
  sendAgain,
  type QueueCallInfo,
  type RefusedCallInfo,
} from '../../core/queue/queue.ts';
import { closesRecord, countsTwice } from '../../core/queue/touched-parts.ts';
import { agrees, agreesToLose, nalert } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { tap } from '../../kit/controls/binding.ts';
import { sayChange, sayReason, sayWhat } from '../../kit/say-change.ts';
import { sayOthers } from '../refusals.ts';

export const dependentsOf = <C extends QueueCallInfo>(
  calls: readonly C[],
  { reqId }: QueueCallInfo,
) => calls.filter(({ dependsOnReqId }) => dependsOnReqId === reqId);

/** A refused call and its dependents, which are sent again together. */
export const withDependents = <C extends QueueCallInfo>(calls: readonly C[], id: string) =>
  calls.filter(({ reqId, dependsOnReqId }) => reqId === id || dependsOnReqId === id);

export const sayDependents = (calls: readonly QueueCallInfo[]) =>
  calls.length > 0 ? html`<span>With it: ${calls.map(sayWhat).join(', ')}</span>` : nothing;

/** `done` is called after the user has decided, with whether the change was deleted. */
export const remedies = (
  call: QueueCallInfo | RefusedCallInfo,
  done: (isDeleted: boolean) => unknown,
) =>
  html`<span class="choices">
    ${
      'isLost' in call && !call.isLost
        ? html`<button
            @click=${tap(async () => {
              await askToSend(call);
              await done(false);
            })}
          >
            Send once more
          </button>`
        : nothing
    }
    <button class="danger" @click=${tap(async () => done(await askToDelete(call)))}>Delete</button>
  </span>`;

async function askToSend({ reqId }: RefusedCallInfo): Promise<void> {
  const warning = warningFor(withDependents(await getRefusedCalls(), reqId));
  if (!warning || (await agrees(warning, STRINGS.CANCEL_SEND_BUTTONS))) await sendAgain(reqId);
}

/**
 * What to warn of before these calls are sent once more: a newer change would be overwritten, others would be
 * overruled, tenants would get messages in the wrong order, or something would be counted twice. '' if there is
 * nothing.
 */
export function warningFor(calls: readonly RefusedCallInfo[]): string {
  const doubled = new Set(calls.filter(({ write }) => countsTwice(write)).map(sayChange));
  const decided = new Set(calls.filter(({ isConflict }) => isConflict).map(sayReason));
  return [
    calls.some(({ isSuperseded }) => isSuperseded)
      ? STRINGS.NEWER_TAKEN
      : calls.some(({ isPartlySuperseded }) => isPartlySuperseded) && STRINGS.NEWER_TAKEN_OF_SOME,
    calls.some(({ isOvertaken }) => isOvertaken) && STRINGS.LATER_MESSAGE_SENT,
    decided.size > 0 && [...decided, STRINGS.OVERRULES].join('\n'),
    doubled.size > 0 && [...doubled, STRINGS.TWICE_IF_ENTERED_ANEW].join('\n'),
  ]
    .filter(Boolean)
    .join('\n\n');
}

/** Answers whether it is deleted. */
export async function askToDelete({ reqId, creates }: QueueCallInfo): Promise<boolean> {
  const question = `${STRINGS.WANT_TO_DELETE}${reqId}?`;
  // A closing is listed only below the last change that it depends on, but is deleted with any of them.
  const others = await getDependents(reqId);
  const closings = creates ? [] : others.filter(({ write }) => closesRecord(write));
  const words = [
    question,
    ...(others.length > 0 ? [sayOthers(others.length)] : []),
    ...closings.map(({ subject }) => `Then ${subject} is open again.`),
  ];
  if (!(await agreesToLose(words.join('\n'), STRINGS.CANCEL_DELETE_BUTTONS))) return false;
  const isDeleted = await delTransact(reqId);
  // It may have been sent while the user was asked, or from another window.
  if (!isDeleted) await nalert(STRINGS.WAITS_NO_MORE);
  return isDeleted;
}

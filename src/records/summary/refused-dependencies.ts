/** Asks before closing a record whose required changes were refused. */
import { getRefusedDependencies } from '../../core/queue/queue.ts';
import type { QueuedWrite } from '../../core/queue/write.ts';
import { confirm } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { transition } from '../../kit/pages.ts';
import { sayRefusal } from '../../kit/say-change.ts';
import { callsOf, type Editable, type EditableKind, type Write } from '../save.ts';

const [GO_ON, SHOW] = [1, 2];

/** True if nothing was refused that the closing among these writes depends on, or the user closes anyway. */
export const confirmWithoutRefused = <T extends Editable>(
  kind: EditableKind<T>,
  record: T,
  writes: readonly Write<T>[],
): Promise<boolean> => confirmCallsWithoutRefused(callsOf(kind, record, writes));

/** The same for calls that weren't made from a record's writes, such as those of a time card. */
export async function confirmCallsWithoutRefused(calls: readonly QueuedWrite[]): Promise<boolean> {
  const refused = await getRefusedDependencies(calls);
  if (refused.length === 0) return true;
  // Ten refused photos would give the same line ten times.
  const lines = new Set(refused.map(sayRefusal));
  const words = [STRINGS.REFUSED, ...lines, '', STRINGS.MISSED_BY_END];
  const choice = await confirm(words.join('\n'), STRINGS.GO_ON_SHOW_BUTTONS);
  if (choice === SHOW) await transition('pageQueueList');
  return choice === GO_ON;
}

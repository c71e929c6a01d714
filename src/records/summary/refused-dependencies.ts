/** What the server has refused of a record, and its end was checked for: whoever ends it has to know. */
import { getRefusedDependencies } from '../../core/queue/queue.ts';
import type { QueuedWrite } from '../../core/queue/write.ts';
import { confirm } from '../../core/strings/alerts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { transition } from '../../kit/pages.ts';
import { sayRefusal } from '../../kit/say-change.ts';
import { callsOf, type Editable, type EditableKind, type Write } from '../save.ts';

const [GO_ON, SHOW] = [1, 2];

/** True when nothing is missed by the end among these writes, or the user ends the record without it. */
export const confirmWithoutRefused = <T extends Editable>(
  kind: EditableKind<T>,
  record: T,
  writes: readonly Write<T>[],
): Promise<boolean> => confirmCallsWithoutRefused(callsOf(kind, record, writes));

/** The same for what is no record, as the queue would have it. */
export async function confirmCallsWithoutRefused(calls: readonly QueuedWrite[]): Promise<boolean> {
  const missed = await getRefusedDependencies(calls);
  if (missed.length === 0) return true;
  // Ten photos of a record read alike.
  const lines = new Set(missed.map(sayRefusal));
  const words = [STRINGS.REFUSED, ...lines, '', STRINGS.MISSED_BY_END];
  const choice = await confirm(words.join('\n'), STRINGS.GO_ON_SHOW_BUTTONS);
  if (choice === SHOW) await transition('pageQueueList');
  return choice === GO_ON;
}

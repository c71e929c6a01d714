/** Asks before closing a record whose required changes were refused. */
import { getRefusedDependencies } from '../../core/queue/queue.ts';
import { CLOSE, touchesKind } from '../../core/queue/touched-parts.ts';
import type { QueuedWrite } from '../../core/queue/write.ts';
import { confirm } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { transition } from '../../kit/pages.ts';
import { sayRefusal } from '../../kit/say-change.ts';
import { isWorkTime } from '../labor/labor.ts';
import { callsOf, type Editable, type EditableKind, type Write } from '../save.ts';

const [GO_ON, SHOW] = [1, 2];

/** Whether the user has replaced this refused change. `all` are the refused ones that the closing requires. */
export type IsReplaced = (refused: QueuedWrite, all: readonly QueuedWrite[]) => boolean;

/**
 * True if nothing was refused that the closing among these writes depends on, or the user closes anyway.
 * `isReplaced` is for additions, which overwrite nothing: of these it isn't known otherwise.
 */
export const confirmWithoutRefused = <T extends Editable>(
  kind: EditableKind<T>,
  record: T,
  writes: readonly Write<T>[],
  isReplaced?: IsReplaced,
): Promise<boolean> => confirmCallsWithoutRefused(callsOf(kind, record, writes), isReplaced);

/** The same for calls that weren't made from a record's writes, such as those of a time card. */
export async function confirmCallsWithoutRefused(
  calls: readonly QueuedWrite[],
  isReplaced: IsReplaced = () => false,
): Promise<boolean> {
  const refused = await getRefusedDependencies(calls);
  const all = refused.flatMap(({ write }) => write ?? []);
  const missed = refused.filter(({ write }) => !write || !isReplaced(write, all));
  if (missed.length === 0) return true;
  // Ten refused photos would give the same line ten times.
  const lines = new Set(missed.map(sayRefusal));
  const words = [STRINGS.REFUSED, ...lines, '', STRINGS.MISSED_BY_END];
  const choice = await confirm(words.join('\n'), STRINGS.GO_ON_SHOW_BUTTONS);
  if (choice === SHOW) await transition('pageQueueList');
  return choice === GO_ON;
}

/**
 * Whether this refused labor was entered anew on the page of the summary: as labor, which it asks for only if the
 * record has none, or as hours that go along with this closing as they did with an earlier one.
 */
export const isLaborReplaced = (
  { labor, hours }: { readonly labor: unknown; readonly hours: string },
  refused: QueuedWrite,
) =>
  touchesKind('labor', refused) &&
  (labor !== undefined || (isWorkTime(hours) && refused.dependsOn?.includes(CLOSE) === true));

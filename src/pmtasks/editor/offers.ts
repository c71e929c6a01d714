/**
 * What the user can do with a PM task now. If it has a work clock, the work begins when that is started, and
 * the task can be closed once its time is committed.
 */
import { awaitsTime, clockStatus } from '../../timer/tracked.ts';
import { isOpen } from '../pm-task.ts';
import type { Props } from './section.ts';

export interface Offers {
  /** Starting the work clock. */
  readonly start: boolean;
  /** Ticking steps and entering readings. */
  readonly work: boolean;
  /** Assigning it to somebody else. */
  readonly assign: boolean;
  /** Adding labor by hand. */
  readonly labor: boolean;
  /** The field for hours beside the button that closes it. */
  readonly hours: boolean;
  /** Closing it, or what has to come first: the time of the work clock, or the building with its rules. */
  readonly close: 'ready' | 'awaitsTime' | 'awaitsBuilding' | undefined;
}

export function offersOf(
  props: Pick<Props, 'record' | 'session' | 'building' | 'isBuildingAwaited' | 'timer'>,
): Offers {
  const { record, session, isBuildingAwaited } = props;
  const isTimed = awaitsTime(props);
  const isClockNew = clockStatus(props) === 'start';
  const isUnderWay = isOpen(record);

  function close(): Offers['close'] {
    if (!isUnderWay) return undefined;
    if (isTimed) return 'awaitsTime';
    return isBuildingAwaited ? 'awaitsBuilding' : 'ready';
  }

  return {
    start: isClockNew && isUnderWay,
    work: !isClockNew,
    assign: session.canAssign && isUnderWay && (isClockNew || !isTimed),
    labor: !isTimed,
    hours: isUnderWay && !isTimed,
    close: close(),
  };
}

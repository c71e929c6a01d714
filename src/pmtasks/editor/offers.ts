/**
 * What a PM task offers to its reader. Where it has a work clock, that decides it: work begins with its
 * start, and ends once its time is committed.
 */
import { awaitsTime, clockStatus } from '../../timer/tracked.ts';
import { isOpen } from '../pm-task.ts';
import type { Props } from './section.ts';

export interface Offers {
  /** Starting the work clock. */
  readonly start: boolean;
  /** Ticking steps and entering readings. */
  readonly work: boolean;
  /** Giving it to somebody else. */
  readonly assign: boolean;
  /** By hand; the clock brings its own. */
  readonly labor: boolean;
  /** The same beside the way to its end. */
  readonly hours: boolean;
  /**
   * The way to its end: there, but still closed while time is to be committed, or while nobody knows
   * how its building wants it to end.
   */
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

/**
 * What an inspection offers to its reader. Where it has a work clock, that decides it: its start opens
 * the questions, and its committed time the way to the end.
 */
import { awaitsTime, clockStatus } from '../../timer/tracked.ts';
import { isOpen } from '../inspection.ts';
import type { Props } from './section.ts';

export interface Offers {
  /** Starting the work clock. */
  readonly start: boolean;
  readonly questions: boolean;
  /** Labor and material by hand; the clock brings its own. */
  readonly labor: boolean;
  /**
   * The way to its end: there, but still closed while time is to be committed, or while nobody knows
   * whether its building has time tracked.
   */
  readonly end: 'open' | 'closed' | 'unknown' | undefined;
}

export function offersOf(
  props: Pick<Props, 'record' | 'building' | 'isBuildingAwaited' | 'timer'>,
): Offers {
  const isTimed = awaitsTime(props);
  const isClockNew = clockStatus(props) === 'start';
  const isUnderWay = isOpen(props.record);

  function end(): Offers['end'] {
    if (!isUnderWay) return undefined;
    if (isTimed) return 'closed';
    return props.isBuildingAwaited ? 'unknown' : 'open';
  }

  return {
    start: isClockNew && isUnderWay,
    // Those of a completed one can be read, whoever has answered them.
    questions: !isClockNew || !isUnderWay,
    labor: !isTimed,
    end: end(),
  };
}

/**
 * What can be done with an inspection now. Where time is tracked, its questions open once the work clock was
 * started, and it can be completed once that time is committed.
 */
import { awaitsTime, clockStatus } from '../../timer/tracked.ts';
import { isOpen } from '../inspection.ts';
import type { Props } from './section.ts';

export interface Offers {
  /** Starting the work clock. */
  readonly start: boolean;
  readonly questions: boolean;
  /** Labor and material entered by hand; a work clock books labor itself. */
  readonly labor: boolean;
  /**
   * Whether it can be completed. Where time is tracked, that has to be committed first; whether it is
   * tracked, only the building says. Undefined once the inspection is closed.
   */
  readonly close: 'ready' | 'awaitsTime' | 'awaitsBuilding' | undefined;
}

export function offersOf(
  props: Pick<Props, 'record' | 'building' | 'isBuildingAwaited' | 'timer'>,
): Offers {
  const isTimed = awaitsTime(props);
  const isClockNew = clockStatus(props) === 'start';
  const isStillOpen = isOpen(props.record);

  function close(): Offers['close'] {
    if (!isStillOpen) return undefined;
    if (isTimed) return 'awaitsTime';
    return props.isBuildingAwaited ? 'awaitsBuilding' : 'ready';
  }

  return {
    start: isClockNew && isStillOpen,
    // A closed inspection shows its answers even to users who have never started its clock.
    questions: !isClockNew || !isStillOpen,
    labor: !isTimed,
    close: close(),
  };
}

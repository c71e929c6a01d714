/**
 * What a PM task offers to its reader. Where the building has time tracked, the work clock decides it:
 * work begins with its start, and ends once its time is committed.
 */
import { isOpen } from '../pm-task.ts';
import type { Scene } from './section.ts';

export interface Offers {
  /** The work clock. */
  readonly timer: boolean;
  /** Ticking steps and entering readings. */
  readonly work: boolean;
  /** Giving it to somebody else. */
  readonly assign: boolean;
  /** By hand; the clock brings its own. */
  readonly labor: boolean;
  /** Hours beside the way to its end. */
  readonly hours: boolean;
  /** The way to its end: there, but still closed while time is to be committed. */
  readonly end: 'open' | 'closed' | undefined;
}

export function offersOf({
  record,
  session,
  building,
  timer: { clock },
}: Pick<Scene, 'record' | 'session' | 'building' | 'timer'>): Offers {
  const tracksTime = building?.hasMobileTimeTracking ?? false;
  const status = tracksTime ? (clock?.status ?? 'start') : 'commited';
  const isUnderWay = isOpen(record);
  return {
    timer: status !== 'commited' && (isUnderWay || clock !== undefined),
    work: status !== 'start',
    assign: session.canAssign && isUnderWay && ['start', 'commited'].includes(status),
    labor: status === 'commited',
    hours: isUnderWay,
    end: isUnderWay ? (status === 'commited' ? 'open' : 'closed') : undefined,
  };
}

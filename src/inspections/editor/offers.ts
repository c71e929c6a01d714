/**
 * What an inspection offers to its reader. Where the building has time tracked, the work clock decides
 * it: questions open with its start, and the way to the end once its time is committed.
 */
import { isOpen } from '../inspection.ts';
import type { Scene } from './section.ts';

export interface Offers {
  /** The work clock. */
  readonly timer: boolean;
  readonly questions: boolean;
  /** Labor and material by hand; the clock brings its own. */
  readonly labor: boolean;
  /** Its end: there, but still refused while time is to be committed. */
  readonly end: 'open' | 'closed' | undefined;
}

export function offersOf({
  record,
  building,
  timer: { clock },
}: Pick<Scene, 'record' | 'building' | 'timer'>): Offers {
  const tracksTime = building?.hasMobileTimeTracking ?? false;
  const status = tracksTime ? (clock?.status ?? 'start') : 'commited';
  const isUnderWay = isOpen(record);
  return {
    timer: status !== 'commited' && (isUnderWay || clock !== undefined),
    questions: status !== 'start' || !isUnderWay,
    labor: status === 'commited',
    end: isUnderWay ? (status === 'commited' ? 'open' : 'closed') : undefined,
  };
}

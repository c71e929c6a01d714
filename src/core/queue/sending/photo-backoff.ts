/**
 * Each failed upload costs as much data as a successful one. So a photo that has failed for some minutes
 * waits for as long again before its next try, ten minutes at most. When the network comes back, it is tried
 * at once.
 */
import { CONST } from '../../constants.ts';
import { isRecent } from '../../recent.ts';
import type { RequestFailure } from '../../requests/failure.ts';
import { onOnline } from '../../requests/online.ts';

/** Most trouble is over by then: until that, there is no back-off. */
const SOON = 2 * CONST.ONE_MINUTE;
const LONGEST = 10 * CONST.ONE_MINUTE;

interface Failing {
  readonly since: number;
  readonly last: number;
  readonly failure: RequestFailure;
}

const failing = new Map<number, Failing>();
onOnline((online) => {
  if (online) failing.clear();
});

/** Call this after each failed upload. */
export function startBackoff(number: number, failure: RequestFailure): void {
  const now = Date.now();
  failing.set(number, { since: failing.get(number)?.since ?? now, last: now, failure });
}

export function clearBackoff(number: number): void {
  failing.delete(number);
}

/** The photos that wait for their next try, with their last failures. */
export function photosInBackoff(): Map<number, RequestFailure> {
  const now = [...failing].filter(([, one]) => isRecent(one.last, lengthOf(one)));
  return new Map(now.map(([number, { failure }]) => [number, failure]));
}

function lengthOf({ since, last }: Failing): number {
  return last - since < SOON ? 0 : Math.min(LONGEST, last - since);
}

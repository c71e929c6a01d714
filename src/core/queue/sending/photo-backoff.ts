/**
 * Sending a photo in vain costs as much data as sending it: one that fails for minutes has a break for as
 * long as it has failed before it goes out again. When the network comes back, it has its chance at once.
 */
import { CONST } from '../../constants.ts';
import { isRecent } from '../../recent.ts';
import type { RequestFailure } from '../../requests/failure.ts';
import { onOnline } from '../../requests/online.ts';

/** It is over soon, mostly. */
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

/** To be called each time that it was sent in vain. */
export function startBackoff(number: number, failure: RequestFailure): void {
  const now = Date.now();
  failing.set(number, { since: failing.get(number)?.since ?? now, last: now, failure });
}

export function clearBackoff(number: number): void {
  failing.delete(number);
}

/** Those that have one now, with the reasons. */
export function photosInBackoff(): Map<number, RequestFailure> {
  const now = [...failing].filter(([, one]) => isRecent(one.last, lengthOf(one)));
  return new Map(now.map(([number, { failure }]) => [number, failure]));
}

function lengthOf({ since, last }: Failing): number {
  return last - since < SOON ? 0 : Math.min(LONGEST, last - since);
}

/**
 * Where the user is. The device is asked only while a screen wants to know, and never before the
 * user has agreed to it.
 */
import { Listeners } from '../../core/listeners.ts';
import { getPMO, onSession } from '../../core/session/session.ts';
import { exec } from '../../device/bridge.ts';
import type { Coordinates } from '../../device/services.ts';

const listeners = new Listeners<Coordinates | undefined>();
let followers = 0;
let asking: AbortController | undefined;
let last: Coordinates | undefined;

/** The last position known; undefined while nobody follows it or the device can't tell. */
export function lastPosition(): Coordinates | undefined {
  return last;
}

/** Tells each position, undefined while there is none, until the signal ends. */
export function followPosition(
  listener: (now: Coordinates | undefined) => void,
  signal: AbortSignal,
): void {
  if (signal.aborted) return;
  listeners.add(listener, signal);
  followers += 1;
  signal.addEventListener('abort', () => {
    followers -= 1;
    ask();
  });
  ask();
}

/** Whether the device has said that it can't tell; `turned` hears when that changes, until the signal ends. */
export function followLack(turned: () => void, signal: AbortSignal): () => boolean {
  let isLacking = false;
  followPosition((now) => {
    if (isLacking === !now) return;
    isLacking = !now;
    turned();
  }, signal);
  return () => isLacking;
}

/** Once the device can tell, or has said that it can't. */
export function currentPosition(signal: AbortSignal): Promise<Coordinates | undefined> {
  return new Promise((resolve) => {
    if (last) return resolve(last);
    const told = new AbortController();
    signal.addEventListener('abort', () => resolve(undefined), { signal: told.signal });
    listeners.add((now) => {
      told.abort();
      resolve(now);
    }, told.signal);
  });
}

function ask(): void {
  const isWanted = followers > 0 && getPMO().hasGeolocationAgreement;
  if (isWanted === (asking !== undefined)) return;
  asking?.abort();
  asking = isWanted ? new AbortController() : undefined;
  last = undefined;
  if (asking) exec('Location', 'follow', [tell, asking.signal]);
}

function tell(now: Coordinates | undefined): void {
  last = now;
  listeners.tell(now);
}

onSession(ask);

/**
 * Where the user is. The device is asked only while a page that wants to know is on screen, and never
 * before the user has agreed to it.
 */
import { Listeners } from '../../core/listeners.ts';
import { getPMO, onSession } from '../../core/session/session.ts';
import { exec } from '../../device/bridge.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import type { Coordinates, NoPosition } from '../../device/services.ts';
import { currentPage, onTransition } from '../../kit/pages.ts';

interface Follower {
  readonly page: ReturnType<typeof currentPage>;
}

const listeners = new Listeners<Coordinates | undefined>();
const followers = new Set<Follower>();
let asking: AbortController | undefined;
/** What the device has told last; undefined before its first word. */
let told: Coordinates | NoPosition | undefined;

/** The last position known; undefined while nobody follows it or the device doesn't tell. */
export function lastPosition(): Coordinates | undefined {
  return typeof told === 'object' ? told : undefined;
}

const WORDS: Readonly<Record<NoPosition, string>> = {
  'no signal': STRINGS.NO_GPS,
  'not allowed': STRINGS.NOT_ALLOWED_POSITION,
};

/** Why the device doesn't tell it, and what the user can do; '' while it does, or before its first word. */
export function positionError(): string {
  return typeof told === 'string' ? WORDS[told] : '';
}

/**
 * Tells each position, undefined while there is none, until the signal ends. The device is asked while
 * the page that is on screen now is there.
 */
export function followPosition(
  listener: (now: Coordinates | undefined) => void,
  signal: AbortSignal,
): void {
  if (signal.aborted) return;
  listeners.add(listener, signal);
  const follower = { page: currentPage() };
  followers.add(follower);
  signal.addEventListener('abort', () => {
    followers.delete(follower);
    askSoon();
  });
  ask();
}

/** So that `lastPosition` is known there: photos and codes say where they were taken. */
export const trackPosition = (signal: AbortSignal) => followPosition(() => {}, signal);

/** The same as the device has said it last; `turned` hears when that changes, until the signal ends. */
export function watchPositionError(turned: () => void, signal: AbortSignal): () => string {
  let last = positionError();
  followPosition(() => {
    if (last === positionError()) return;
    last = positionError();
    turned();
  }, signal);
  return () => last;
}

/** Once the device has told, or said that it doesn't. */
export function currentPosition(signal: AbortSignal): Promise<Coordinates | undefined> {
  return new Promise((resolve) => {
    if (told) return resolve(lastPosition());
    const controller = new AbortController();
    signal.addEventListener('abort', () => resolve(undefined), { signal: controller.signal });
    listeners.add((now) => {
      controller.abort();
      resolve(now);
    }, controller.signal);
  });
}

function ask(): void {
  const page = currentPage();
  const isWanted =
    getPMO().hasGeolocationAgreement && [...followers].some((follower) => follower.page === page);
  if (isWanted === (asking !== undefined)) return;
  asking?.abort();
  asking = isWanted ? new AbortController() : undefined;
  told = undefined;
  if (asking) exec('Location', 'follow', [tell, asking.signal]);
}

/** The next page may want to know, too: then the device goes on. */
function askSoon(): void {
  queueMicrotask(ask);
}

function tell(now: Coordinates | NoPosition): void {
  told = now;
  listeners.emit(lastPosition());
}

onSession(ask);
onTransition(askSoon);

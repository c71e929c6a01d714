/**
 * The user's position. The device is asked only while a page that needs it is on screen, and never before the
 * user has agreed to it.
 */
import { Listeners } from '../../core/listeners.ts';
import { getPMO, onSession } from '../../core/session/session.ts';
import { device } from '../../device/bridge.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import type { Coordinates, NoPosition } from '../../device/services.ts';
import { currentPage, onTransition } from '../../kit/pages.ts';

interface Follower {
  readonly page: ReturnType<typeof currentPage>;
}

const listeners = new Listeners<Coordinates | undefined>();
const followers = new Set<Follower>();
/** Ends what the device is asked for now. */
let controller: AbortController | undefined;
/** What the device has answered last; undefined before its first answer. */
let latest: Coordinates | NoPosition | undefined;

/** Undefined while no page follows the position, or if the device gives none. */
export function lastPosition(): Coordinates | undefined {
  return typeof latest === 'object' ? latest : undefined;
}

const WORDS: Readonly<Record<NoPosition, string>> = {
  'no signal': STRINGS.NO_GPS,
  'not allowed': STRINGS.NOT_ALLOWED_POSITION,
};

/** Why the device gives no position, and what the user can do; '' if it does, or before its first answer. */
export function positionError(): string {
  return typeof latest === 'string' ? WORDS[latest] : '';
}

/**
 * Gives the listener each position, undefined if there is none, until the signal ends. The device is asked
 * only while the page is visible that was on screen at the call.
 */
export function followPosition(
  listener: (position: Coordinates | undefined) => void,
  signal: AbortSignal,
): void {
  if (signal.aborted) return;
  listeners.add(listener, signal);
  const follower = { page: currentPage() };
  followers.add(follower);
  signal.addEventListener('abort', () => {
    followers.delete(follower);
    updateSoon();
  });
  update();
}

/** Keeps `lastPosition` up to date, so that photos and scanned codes can say where they were taken. */
export const trackPosition = (signal: AbortSignal) => followPosition(() => {}, signal);

/** Returns a function that gives the present error; `changed` is called whenever the error changes. */
export function watchPositionError(changed: () => void, signal: AbortSignal): () => string {
  let last = positionError();
  followPosition(() => {
    if (last === positionError()) return;
    last = positionError();
    changed();
  }, signal);
  return () => last;
}

/** Resolves with the device's first answer; undefined if it gives no position. */
export function currentPosition(signal: AbortSignal): Promise<Coordinates | undefined> {
  return new Promise((resolve) => {
    if (latest) return resolve(lastPosition());
    const answered = new AbortController();
    signal.addEventListener('abort', () => resolve(undefined), { signal: answered.signal });
    listeners.add((position) => {
      answered.abort();
      resolve(position);
    }, answered.signal);
  });
}

/** Starts or stops asking the device, by what the page on screen needs. */
function update(): void {
  const page = currentPage();
  const isWanted =
    getPMO().hasGeolocationAgreement && [...followers].some((follower) => follower.page === page);
  if (isWanted === (controller !== undefined)) return;
  controller?.abort();
  controller = isWanted ? new AbortController() : undefined;
  latest = undefined;
  if (controller) device.location.follow(receive, controller.signal);
}

/** If the next page needs the position, too, the device isn't stopped in between. */
function updateSoon(): void {
  queueMicrotask(update);
}

function receive(answer: Coordinates | NoPosition): void {
  latest = answer;
  listeners.emit(lastPosition());
}

onSession(update);
onTransition(updateSoon);

/**
 * On a network that is too weak for photos, or while the server takes none, they wait for hours, and so does the
 * closing of their record: it is open at the office, while the phone shows it as closed. After an hour the user is
 * told, once.
 */
import { CONST } from '../core/constants.ts';
import {
  getHeldUpByPictures,
  hasCallsInstant,
  onQueue,
  type HeldUpCall,
  type QueueCallInfo,
} from '../core/queue/queue.ts';
import { quote } from '../core/queue/subject.ts';
import { closesRecord } from '../core/queue/touched-parts.ts';
import { photoOf, timeOf } from '../core/queue/write.ts';
import { isRecent } from '../core/recent.ts';
import { getIsOnline, isOnline } from '../core/requests/online.ts';
import { getPMO } from '../core/session/session.ts';
import { singleFlight } from '../core/single-flight.ts';
import { Stored } from '../core/store/stored.ts';
import { tryStore } from '../core/store/try-store.ts';
import { nameOfChange } from '../core/strings/changes.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { formatDate, formatTime } from '../core/text/dates.ts';
import { record } from '../core/text/decode.ts';
import { confirm } from '../kit/dialogs.ts';
import { transition } from '../kit/pages.ts';
import { sayChange } from '../kit/say-change.ts';
import { showChange } from '../records/refused-rows.ts';

const SHOW = 2;

/**
 * By the number of the call: since when it has been waiting, in milliseconds since 1970, or `told` once the user
 * knows. Time in which nothing else could be sent either doesn't count.
 */
const waitingSince = new Stored<Readonly<Record<string, number | 'told'>>>(
  () => `heldUp${getPMO().id}`,
  (json) => record(json) as Record<string, number | 'told'>,
  {},
);

/** Tells the user of such photos and closings, until the signal aborts. */
export function tellHeldUp(signal: AbortSignal): void {
  /** Since when nothing else could be sent either; undefined while only photos fail. */
  let stoppedAt: number | undefined;
  /** Also in memory, since a full disk can't store it. */
  const told = new Set<string>();

  const look = singleFlight(async () => {
    const now = Date.now();
    if (!isOnline() || (await hasCallsInstant())) {
      stoppedAt ??= now;
      return;
    }
    const pause = now - (stoppedAt ?? now);
    stoppedAt = undefined;
    const calls = await getHeldUpByPictures();
    if (calls.length === 0 || signal.aborted) return;
    const known = await waitingSince.read();
    const sinceOf = ({ reqId }: HeldUpCall) => {
      const since = told.has(reqId) ? 'told' : known[reqId];
      return typeof since === 'number' ? since + pause : (since ?? now);
    };
    await tryStore(
      waitingSince.write(Object.fromEntries(calls.map((one) => [one.reqId, sinceOf(one)]))),
    );
    // Who knows that photos don't get through needn't hear it of each one.
    const knows = calls.some((one) => !isClosing(one) && sinceOf(one) === 'told');
    const due = calls.filter((one) => {
      const since = sinceOf(one);
      return since !== 'told' && !isRecent(since, CONST.ONE_HOUR) && (isClosing(one) || !knows);
    });
    // The user may be looking at another window.
    if (due.length > 0 && !document.hidden && (await getIsOnline(true))) await tell(due);
  });

  async function tell(calls: readonly HeldUpCall[]): Promise<void> {
    const words = [...inWords(calls), '', STRINGS.HELD_UP_BY_PHOTO];
    const answer = await confirm(words.join('\n'), STRINGS.LATER_SHOW_BUTTONS);
    if (signal.aborted) return;
    for (const { reqId } of calls) told.add(reqId);
    const now = Object.fromEntries(calls.map(({ reqId }) => [reqId, 'told' as const]));
    await tryStore(waitingSince.update((before) => ({ ...before, ...now })));
    if (answer !== SHOW) return;
    const [picture, ...others] = calls.flatMap(({ pictures }) => pictures);
    await (others.length === 0 ? showChange(picture!) : transition('pageQueueList'));
  }

  onQueue((news) => {
    // In ON-DEMAND mode the user knows that everything waits for the next refresh.
    if (news.type === 'stopped' && news.reason !== 'held') void look();
  }, signal);
}

const isClosing = ({ write }: HeldUpCall): boolean => closesRecord(write);

function inWords(calls: readonly HeldUpCall[]): readonly string[] {
  const pictures = calls.filter((one) => !isClosing(one));
  return [
    ...calls.filter(isClosing).map(sayClosing),
    ...Array.from(Map.groupBy(pictures, sayChange), ([what, { length }]) =>
      length === 1 ? `Not sent yet: ${what}.` : `Not sent yet: ${what} (${length} of them).`,
    ),
  ];
}

function sayClosing({ fsbmt, subject, pictures }: HeldUpCall): string {
  const done = nameOfChange(fsbmt) === 'Completion' ? 'completed' : 'closed';
  const names = pictures.map(nameOf).join(', ');
  const isSigned = pictures.every(({ write }) => photoOf(write) === undefined);
  const kind = isSigned ? 'signature' : 'photo';
  return `Not ${done} yet: ${subject}. It waits for your ${kind}${pictures.length === 1 ? '' : 's'} ${names}.`;
}

/** The photo's comment, or when it was taken. */
function nameOf({ write }: QueueCallInfo): string {
  if (!write) return '';
  const { usrcmt } = write.parameters;
  const at = new Date(timeOf(write));
  return usrcmt ? quote(String(usrcmt)) : `of ${formatDate(at)} ${formatTime(at)}`;
}

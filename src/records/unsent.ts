/** Which changes the server doesn't have: they are marked on every screen. */
import {
  getRefusedCalls,
  hasCallsInstant,
  onQueue,
  unsentRecords,
  type RefusedChange,
} from '../core/queue/queue.ts';
import { affectsRecord } from '../core/queue/write.ts';
import { getPMO, ownerOf } from '../core/session/session.ts';
import { painted } from '../kit/painted.ts';
import { REFUSED, WAITING, type Badge } from '../kit/views/rows.ts';

/** Tells where the records are stored whose changes wait. */
const onUnsent = notifier(unsentRecords, (keys) => [...keys].join(' '));

/** Tells whether any change waits. */
export const onWaiting = notifier(
  () => hasCallsInstant(),
  (isWaiting) => (isWaiting ? 'yes' : ''),
);

/** Tells which changes the server has refused for good. Those that were entered anew since, and taken, are over. */
const onRefused = notifier(
  async () => {
    const calls = await getRefusedCalls();
    return calls.filter((one): one is RefusedChange => !!one.call && !one.isSuperseded);
  },
  (changes) => changes.map(({ reqId }) => reqId).join(' '),
);

/**
 * Now and whenever it has changed, until the signal ends. At first it says what was known last, or a page
 * that comes back would show for a moment that all is sent. Whoever listens begins with none, which
 * `inText` is ''.
 */
function notifier<T>(read: () => Promise<T>, inText: (now: T) => string) {
  let known: { readonly owner: string; readonly now: T } | undefined;
  return (listener: (now: T) => void, signal: AbortSignal): Promise<void> => {
    let latest = 0;
    let said = '';
    function say(now: T): void {
      const text = inText(now);
      if (text === said) return;
      said = text;
      listener(now);
    }
    async function tell(): Promise<void> {
      const turn = (latest += 1);
      const owner = ownerOf(getPMO());
      // What a screen is about comes first.
      await painted();
      const now = await read();
      known = { owner, now };
      if (turn === latest && !signal.aborted) say(now);
    }
    onQueue(() => void tell(), signal);
    if (known?.owner === ownerOf(getPMO())) say(known.now);
    return tell();
  };
}

/** What the server doesn't have, for a screen that is drawn anew when that changes. */
export class Unsent {
  /** Where the records are stored whose changes wait; what was made from a record counts as one. */
  waiting: ReadonlySet<string> = new Set();
  /** The changes that the server has refused for good. */
  refused: readonly RefusedChange[] = [];

  /** From now on, until the signal ends. */
  follow(draw: () => void, signal: AbortSignal): void {
    void onUnsent((keys) => {
      this.waiting = keys;
      draw();
    }, signal);
    void onRefused((changes) => {
      this.refused = changes;
      draw();
    }, signal);
  }

  /** What a row says of the record that is stored there, by all its keys. */
  badges(keys: readonly string[]): readonly Badge[] {
    return unsentBadges({
      isUnsent: keys.some((key) => this.waiting.has(key)),
      refused: this.refusedOf(keys),
    });
  }

  refusedOf(keys: readonly string[]): readonly RefusedChange[] {
    return this.refused.filter(({ call }) => keys.some((key) => affectsRecord(call, key)));
  }
}

interface OfRecord {
  readonly isUnsent: boolean;
  readonly refused: readonly RefusedChange[];
}

/** What is said of a record with such changes, wherever it stands. */
export const unsentBadges = ({ isUnsent, refused }: OfRecord): readonly Badge[] => [
  ...(isUnsent ? [WAITING] : []),
  ...(refused.length > 0 ? [REFUSED] : []),
];

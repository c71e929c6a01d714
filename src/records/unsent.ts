/** The changes that the server doesn't have, waiting or refused, so that every screen can mark them. */
import {
  getRefusedCalls,
  hasCallsInstant,
  onQueue,
  unsentRecords,
  type RefusedCallInfo,
  type RefusedChange,
} from '../core/queue/queue.ts';
import { affectsRecord } from '../core/queue/write.ts';
import { getPMO, ownerOf } from '../core/session/session.ts';
import { painted } from '../kit/painted.ts';
import { NOT_SENT, REFUSED, WAITING, type Badge } from '../kit/views/rows.ts';

/** Emits the store keys of the records with waiting changes. */
const onUnsent = notifier(unsentRecords, (keys) => [...keys].join(' '));

/** Emits whether any change waits. */
export const onWaiting = notifier(
  () => hasCallsInstant(),
  (isWaiting) => (isWaiting ? 'yes' : ''),
);

/**
 * Emits the refused changes, without those that a later accepted change has replaced. While one waits to be sent
 * again, it stays among them: its record was read anew, and lacks it.
 */
const onRefused = notifier(
  async () => {
    const calls = await getRefusedCalls(true);
    return calls.filter((one): one is RefusedChange => !!one.write && !one.isSuperseded);
  },
  (changes) => changes.map(({ reqId, isWaiting }) => reqId + (isWaiting ? '+' : '')).join(' '),
);

/**
 * Returns a function that gives a listener the value now and after every change, until the signal ends. It
 * begins with the value that was read last: otherwise a page that opens again would show for a moment that
 * everything is sent. `toText` tells values apart; it is '' for none, which is what a listener starts with.
 */
function notifier<T>(read: () => Promise<T>, toText: (value: T) => string) {
  let known: { readonly owner: string; readonly value: T } | undefined;
  let next: Promise<T> | undefined;
  /** The value as it is once the screen's own content is drawn. Several listeners share one read. */
  const readNext = () =>
    (next ??= painted().then(() => {
      next = undefined;
      return read();
    }));
  return (listener: (value: T) => void, signal: AbortSignal): Promise<void> => {
    let latest = 0;
    let emitted = '';
    function emit(value: T): void {
      const text = toText(value);
      if (text === emitted) return;
      emitted = text;
      listener(value);
    }
    async function refresh(): Promise<void> {
      const turn = (latest += 1);
      const owner = ownerOf(getPMO());
      const value = await readNext();
      known = { owner, value };
      if (turn === latest && !signal.aborted) emit(value);
    }
    onQueue(() => void refresh(), signal);
    if (known?.owner === ownerOf(getPMO())) emit(known.value);
    return refresh();
  };
}

/** What the server doesn't have, for a screen that is drawn again when that changes. */
export class Unsent {
  /** Store keys of the records with waiting changes, or that refer to a new record which waits. */
  waiting: ReadonlySet<string> = new Set();
  /** The changes that the server has refused for good, also while they wait to be sent again. */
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

  /** The badges for a record's row, by the keys from `keysOf`. */
  badges(keys: readonly string[]): readonly Badge[] {
    return unsentBadges({
      isUnsent: keys.some((key) => this.waiting.has(key)),
      refused: this.refusedOf(keys),
    });
  }

  refusedOf(keys: readonly string[]): readonly RefusedChange[] {
    return this.refused.filter(({ write }) => keys.some((key) => affectsRecord(write, key)));
  }
}

interface OfRecord {
  readonly isUnsent: boolean;
  readonly refused: readonly RefusedChange[];
}

/** The badges for a record with such changes. */
export const unsentBadges = ({ isUnsent, refused }: OfRecord): readonly Badge[] => [
  ...(isUnsent ? [WAITING] : []),
  ...(refused.every(({ isWaiting }) => isWaiting) ? [] : [refusalBadge(refused)]),
];

export function refusalBadge(changes: readonly RefusedCallInfo[]): Badge {
  const refused = changes.filter(({ isWaiting }) => !isWaiting);
  if (refused.length === 0) return WAITING;
  return refused.every(({ isConflict }) => isConflict) ? NOT_SENT : REFUSED;
}

/**
 * Tells the user that a message was sent, whichever page they are on by then. Before that, tells them that it
 * waits, and for what.
 */
import { CONST } from '../core/constants.ts';
import { getHeldUpMessages, onQueue, type QueueEvent } from '../core/queue/queue.ts';
import { isOnline } from '../core/requests/online.ts';
import { getPMO } from '../core/session/session.ts';
import { stay } from '../core/session/stay.ts';
import { confirm } from '../kit/dialogs.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { say } from '../kit/news.ts';
import { sayChange } from '../kit/say-change.ts';
import { showChange } from '../records/refused-rows.ts';

const WORDS = {
  broadcast: { sent: STRINGS.MSG_SENT, offline: STRINGS.NO_MSG_SENT },
  announcement: { sent: STRINGS.ANN_PUBLISHED, offline: STRINGS.ANN_PUBLISHED_LATER },
  galleryPhoto: { sent: STRINGS.PHOTO_PUBLISHED, offline: STRINGS.PHOTO_PUBLISHED_LATER },
} as const;

export type MessageKind = keyof typeof WORDS;

/** The key that the queue stores with a message. */
export const nameFor = (kind: MessageKind, id: string) => `${kind}_${id}`;

/** In milliseconds: most photos take less. */
const LONG = 20 * CONST.SECOND;
const SHOW = 2;

export function followMessages(): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  onQueue((event) => {
    // Before somebody else gets in, the last user's messages are sent.
    if (event.type === 'sent' && !stay().aborted) sayThatItIsSent(event.recordKey);
    if (!isSending(event)) return;
    clearTimeout(timer);
    timer = setTimeout(() => void tellHeldUp(), LONG);
  });
}

function sayThatItIsSent(name = ''): void {
  const [kind = ''] = name.split('_');
  if (kind in WORDS) say(WORDS[kind as MessageKind].sent);
}

/** False in ON-DEMAND mode, where the user knows that everything waits for the next refresh. */
const isSending = (event: QueueEvent): boolean =>
  (event.type === 'stopped' && event.reason !== 'held') ||
  (event.type === 'kept' && getPMO().syncMode === 'AUTO');

/** Messages whose author has read that they wait for the photo of an earlier one. */
const seen = new Set<string>();

async function tellHeldUp(): Promise<void> {
  const signal = stay();
  // The user may be looking at another window.
  if (signal.aborted || document.hidden || !isOnline()) return;
  const [first, ...others] = await getHeldUpMessages();
  const unseen = others.filter(({ reqId }) => !seen.has(reqId));
  if (!first || unseen.length === 0 || signal.aborted) return;
  for (const { reqId } of unseen) seen.add(reqId);
  const words = [
    STRINGS.HELD_UP,
    ...unseen.map(sayChange),
    '',
    STRINGS.HELD_UP_BY1 + first.subject + STRINGS.HELD_UP_BY2,
  ];
  const answer = await confirm(words.join('\n'), STRINGS.LATER_SHOW_BUTTONS);
  if (answer === SHOW && !signal.aborted) await showChange(first);
}

/** Says nothing in AUTO mode with a network, since the message is sent within seconds. */
export function sayThatItWaits(kind: MessageKind): void {
  if (getPMO().syncMode === 'ON-DEMAND') say(STRINGS.WAITS_FOR_REFRESH);
  else if (!isOnline()) say(WORDS[kind].offline);
}

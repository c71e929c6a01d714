/** Says that a message was sent once the server has it, whichever page the user is on by then; and until then, that it waits, and for what. */
import { CONST } from '../core/constants.ts';
import { getHeldUpMessages, onQueue, type QueueEvent } from '../core/queue/queue.ts';
import { isOnline } from '../core/requests/online.ts';
import { getPMO } from '../core/session/session.ts';
import { stay } from '../core/session/stay.ts';
import { confirm } from '../core/strings/alerts.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { say } from '../kit/news.ts';
import { sayChange } from '../kit/say-change.ts';
import { showChange } from '../records/refused.ts';

const WORDS = {
  broadcast: { sent: STRINGS.MSG_SENT, offline: STRINGS.NO_MSG_SENT },
  announcement: { sent: STRINGS.ANN_PUBLISHED, offline: STRINGS.ANN_PUBLISHED_LATER },
  galleryPhoto: { sent: STRINGS.PHOTO_PUBLISHED, offline: STRINGS.PHOTO_PUBLISHED_LATER },
} as const;

export type MessageKind = keyof typeof WORDS;

/** What the queue knows a message by. */
export const nameFor = (kind: MessageKind, id: string) => `${kind}_${id}`;

/** In milliseconds: most photos take less. */
const LONG = 20 * CONST.SECOND;
const SHOW = 2;

export function followMessages(): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  onQueue((news) => {
    if (news.type === 'sent') sayThatItIsSent(news.about);
    if (!isSending(news)) return;
    timer ??= setTimeout(() => {
      timer = undefined;
      void tellHeldUp();
    }, LONG);
  });
}

function sayThatItIsSent(name = ''): void {
  const [kind = ''] = name.split('_');
  if (kind in WORDS) say(WORDS[kind as MessageKind].sent);
}

/** Whoever synchronizes on demand knows that all waits for their next refresh. */
const isSending = (news: QueueEvent): boolean =>
  news.type === 'slow' ||
  (news.type === 'stopped' && news.reason !== 'held') ||
  (news.type === 'kept' && getPMO().syncMode === 'AUTO');

/** Those whose author knows that they wait for the photo of an earlier one. */
const told = new Set<string>();

async function tellHeldUp(): Promise<void> {
  const signal = stay();
  // Another window may be the one that they look at.
  if (signal.aborted || document.hidden || !isOnline()) return;
  const [first, ...others] = await getHeldUpMessages();
  const untold = others.filter(({ reqId }) => !told.has(reqId));
  if (!first || untold.length === 0 || signal.aborted) return;
  for (const { reqId } of untold) told.add(reqId);
  const words = [
    STRINGS.HELD_UP,
    ...untold.map(sayChange),
    '',
    STRINGS.HELD_UP_BY1 + first.subject + STRINGS.HELD_UP_BY2,
  ];
  const answer = await confirm(words.join('\n'), STRINGS.LATER_SHOW_BUTTONS);
  if (answer === SHOW && !signal.aborted) await showChange(first);
}

/** While the network is there, a second tells more than words. */
export function sayThatItWaits(kind: MessageKind): void {
  if (getPMO().syncMode === 'ON-DEMAND') say(STRINGS.WAITS_FOR_REFRESH);
  else if (!isOnline()) say(WORDS[kind].offline);
}

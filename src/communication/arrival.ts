/** Says that a message was sent once the server has it, whichever page the user is on by then; and until then, that it waits. */
import { onQueue } from '../core/queue/queue.ts';
import { isOnline } from '../core/requests/online.ts';
import { getPMO } from '../core/session/session.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { say } from '../kit/news.ts';

const WORDS = {
  broadcast: { sent: STRINGS.MSG_SENT, offline: STRINGS.NO_MSG_SENT },
  announcement: { sent: STRINGS.ANN_PUBLISHED, offline: STRINGS.ANN_PUBLISHED_LATER },
  galleryPhoto: { sent: STRINGS.PHOTO_PUBLISHED, offline: STRINGS.PHOTO_PUBLISHED_LATER },
} as const;

export type MessageKind = keyof typeof WORDS;

/** What the queue knows a message by. */
export const nameFor = (kind: MessageKind, id: string) => `${kind}_${id}`;

export function followMessages(): void {
  onQueue((news) => {
    if (news.type !== 'sent') return;
    const [kind = ''] = news.about?.split('_') ?? [];
    if (kind in WORDS) say(WORDS[kind as MessageKind].sent);
  });
}

/** While the network is there, a second tells more than words. */
export function sayThatItWaits(kind: MessageKind): void {
  if (getPMO().syncMode === 'ON-DEMAND') say(STRINGS.WAITS_FOR_REFRESH);
  else if (!isOnline()) say(WORDS[kind].offline);
}

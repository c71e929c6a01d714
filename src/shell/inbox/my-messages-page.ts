/** The user's unread messages about records. */
import { tryStore } from '../../core/store/try-store.ts';
import { getDOM, show } from '../../kit/controls/binding.ts';
import type { Visit } from '../../kit/pages.ts';
import { row } from '../../kit/views/rows.ts';
import { showList } from '../../records/list/list.ts';
import { moduleOf } from '../../records/modules.ts';
import { renewList } from '../../sync/engine/fresh.ts';
import { notificationOffer } from '../notifications/subscription.ts';
import { dayOf, newestFirst, rowOf } from './by-day.ts';
import markup from './my-messages-page.html?raw';
import { loadMyMessages, markSeen, myMessages } from './my-messages.ts';

export { markup };

/**
 * Adds the page's id to the shared interface, so that `Visit<'pageMyMessages'>` type-checks;
 * `void` stands for a page without an argument.
 */
declare module '../../kit/pages.ts' {
  interface Pages {
    pageMyMessages: void;
  }
}

export async function pageMyMessagesShown({ signal }: Visit<'pageMyMessages'>): Promise<void> {
  const [content, spinner] = [getDOM('myMessagesContent'), getDOM('loadingMyMessages')];
  // Awaited first because the list takes the offer among its options, so no message is listed
  // before this has resolved.
  const offer = await notificationOffer(signal);
  await showList(
    {
      id: 'myMessagesList',
      noun: 'messages',
      none: 'No new messages',
      canGrow: () => true,
      rows: myMessages,
      // In ON-DEMAND mode no refresh would fetch them.
      renew: () => renewList(myMessages.key, loadMyMessages, { isAskedFor: true }),
      controls: offer,
      arrange: newestFirst,
      heading: dayOf,
      idOf: ({ id }) => id,
      row(message, _, props) {
        const from = `FROM ${message.fromPartyName}`;
        // Never undefined here: `myMessages.read` has already dropped the messages whose type
        // belongs to no module.
        const module = moduleOf(message.objectType)!;
        const record = rowOf(module, message.objectId, from, message, props);
        return row({
          ...record,
          title: message.subject,
          // Stands after the spread, so that it replaces the record's own `open`, which it calls
          // first. Any result but 'not now' marks the message as seen, even when the record turns
          // out not to exist; otherwise the message would stay in the list for good.
          async open() {
            // If the user taps another message meanwhile, they haven't read this one.
            if ((await record.open()) !== 'not now') await tryStore(markSeen(message));
          },
        });
      },
    },
    content,
    (isLoading) => show(spinner, isLoading),
    signal,
  );
}

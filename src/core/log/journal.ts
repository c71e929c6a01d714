/**
 * Tables that keep the newest megabyte of the texts written to them. Adding costs the same however
 * much is kept: each row knows how much was written up to its end, so the oldest are looked at only
 * to be dropped.
 */
import { transact } from '../store/database.ts';

type Journal = 'errors' | 'requests';

const KEPT = 1_000_000;

/** Keeps the texts, in their order, after all that were kept before. */
export async function append(journal: Journal, texts: readonly string[]): Promise<void> {
  await transact([journal], 'readwrite', async (transaction) => {
    const store = transaction.objectStore(journal);
    const last = await store.openCursor(null, 'prev');
    let end = last?.value.end ?? 0;
    for (const text of texts) {
      end += text.length;
      await store.add({ text, end });
    }
    let oldest = await store.openCursor();
    while (oldest && end - oldest.value.end + oldest.value.text.length > KEPT) {
      await oldest.delete();
      oldest = await oldest.continue();
    }
  });
}

/** All that is kept, the oldest first. */
export async function readJournal(journal: Journal): Promise<string> {
  const rows = await transact([journal], 'readonly', (transaction) =>
    transaction.objectStore(journal).getAll(),
  );
  return rows.map((row) => row.text).join('');
}

export async function clearJournal(journal: Journal): Promise<void> {
  await transact([journal], 'readwrite', (transaction) => transaction.objectStore(journal).clear());
}

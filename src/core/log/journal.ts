/**
 * Log tables that hold the newest megabyte of text. Each row stores how many characters were ever written up
 * to its end, so the size of a table is known without reading it.
 */
import { transact } from '../store/database.ts';

type Journal = 'errors' | 'requests';

/** In characters. */
const LARGEST = 1_000_000;

/** Adds texts in their order, and removes the oldest ones where the table has grown too large. */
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
    while (oldest && end - oldest.value.end + oldest.value.text.length > LARGEST) {
      await oldest.delete();
      oldest = await oldest.continue();
    }
  });
}

/** The whole log, the oldest text first. */
export async function readJournal(journal: Journal): Promise<string> {
  const rows = await transact([journal], 'readonly', (transaction) =>
    transaction.objectStore(journal).getAll(),
  );
  return rows.map((row) => row.text).join('');
}

export async function clearJournal(journal: Journal): Promise<void> {
  await transact([journal], 'readwrite', (transaction) => transaction.objectStore(journal).clear());
}

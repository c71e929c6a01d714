/** Lists with change codes: one for each row and one that tells whether anything in the list changed. */
import { createHash } from 'node:crypto';

import type { Data } from '../data/data.ts';

interface Coded {
  readonly id: number;
  readonly code: number;
}

export function listCode(rows: readonly Coded[]): string {
  const text = rows.map(({ id, code }) => `${id}:${code}`).join();
  return createHash('sha256').update(text).digest('hex').slice(0, 16);
}

export function listReply<T extends Coded>(
  data: Data,
  rows: readonly T[],
  write: (row: T) => object,
): object {
  return {
    listSize: rows.length,
    hashcode: listCode(rows),
    timestamp: data.latestCode,
    data: rows.map(write),
  };
}

import { expect, test } from 'vitest';
import { TABLES } from '../../core/store/database.ts';
import { provide } from '../../device/bridge.ts';
import { webServices } from '../../device/web/services.ts';
import { failures, recordFailure } from './failures.ts';

test('of the loads that failed the newest fifty are kept, each under an id of its own', async () => {
  provide(webServices({ database: crypto.randomUUID(), tables: TABLES }));
  for (let load = 1; load <= 52; load += 1) {
    await recordFailure({ userID: '1', userName: 'Ann', reason: 0, message: `no. ${load}` });
  }
  const kept = await failures.read();
  expect(kept.map(({ message }) => message)).toEqual(
    Array.from({ length: 50 }, (_, index) => `no. ${index + 3}`),
  );
  expect(new Set(kept.map(({ id }) => id))).toHaveLength(50);
});

import { expect, test } from 'vitest';
import { LoadFailure } from '../../core/reads/failure.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { setPMO } from '../../core/session/session.ts';
import { startClient } from '../../testing/client.ts';
import { ownFailures, recordFailure } from './failure-log.ts';

test('of what could not be loaded the newest fifty are kept, each once', async () => {
  await startClient();
  const fail = (subject: number) =>
    recordFailure(new LoadFailure(String(subject), new RequestFailure('refused', 500), ''));
  for (let subject = 1; subject <= 52; subject += 1) await fail(subject);
  await fail(52);
  const kept = await ownFailures();
  expect(kept.map(({ message }) => message)).toEqual(
    Array.from({ length: 50 }, (_, index) => `Cannot access ${index + 3}`),
  );
  expect(new Set(kept.map(({ id }) => id))).toHaveLength(50);
});

test('of an unreadable reply the beginning is kept without its secrets, for its own user alone', async () => {
  await startClient();
  const reply = `{"QTOK":123456,"page":"${'x'.repeat(100_000)}`;
  await recordFailure(new LoadFailure('Lists.', new RequestFailure('unreadable'), reply));
  const { data = '' } = (await ownFailures())[0]!;
  expect(data).toMatch(/^\{"QTOK":"\*{4}","page":"x/);
  expect(data.length).toBeLessThan(20_000);
  await setPMO({ userId: 8 });
  expect(await ownFailures()).toEqual([]);
});

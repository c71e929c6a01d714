import { expect, test } from 'vitest';
import { LoadFailure } from '../../core/reads/failure.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { startClient } from '../../testing/client.ts';
import { failures, recordFailure } from './failures.ts';

test('of what could not be loaded the newest fifty are kept, each once', async () => {
  await startClient();
  const fail = (subject: number) =>
    recordFailure(new LoadFailure(String(subject), new RequestFailure('refused', 500), ''));
  for (let subject = 1; subject <= 52; subject += 1) await fail(subject);
  await fail(52);
  const kept = await failures.read();
  expect(kept.map(({ message }) => message)).toEqual(
    Array.from({ length: 50 }, (_, index) => `Cannot access ${index + 3}`),
  );
  expect(new Set(kept.map(({ id }) => id))).toHaveLength(50);
});

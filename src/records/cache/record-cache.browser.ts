import { expect, test } from 'vitest';
import { commit } from '../../core/store/store.ts';
import { startClient } from '../../testing/client.ts';
import { createRecordCache, filesOfAll } from './record-cache.ts';

test('the files of a record are known although no list names it, among many other values', async () => {
  await startClient();
  const one = { serviceRequestId: '17', externalMapping: '', fcode: '' };
  const { add } = createRecordCache({
    key: (id) => `one_${id}`,
    decode: () => one,
    documentsOf: () => ['photo'],
    lists: [],
  });
  await commit(Array.from({ length: 250 }, (_, place) => [`other_${place}`, '{}']));
  await commit(add(one));
  const found: unknown[] = [];
  for await (const files of filesOfAll()) found.push(...files);
  expect(found).toEqual(['photo']);
});

import { expect, test } from 'vitest';
import { transact } from '../../core/store/database.ts';
import { applySteps, commit, VALUES } from '../../core/store/store.ts';
import { startClient } from '../../testing/client.ts';
import { createRecordCache, filesOfAll } from './record-cache.ts';

test('the files of a record are known although no list names it, among many other values', async () => {
  await startClient();
  const one = { serviceRequestId: '17', externalMapping: '', fcode: '', buildingId: '' };
  const { add } = createRecordCache({
    key: (id) => `one_${id}`,
    decode: () => one,
    documentsOf: () => ['photo'],
    lists: [],
    subTT: 'UpdateOne',
    bucket: () => 'global',
  });
  await commit(Array.from({ length: 250 }, (_, place) => [`other_${place}`, '{}']));
  await commit(add(one));
  const found: unknown[] = [];
  for await (const files of filesOfAll()) found.push(...files);
  expect(found).toEqual(['photo']);
});

test('a record made here is found although another window has just heard of its number', async () => {
  await startClient();
  const placeholder = 'VANTRO1VANTRO';
  const made = {
    serviceRequestId: placeholder,
    externalMapping: placeholder,
    fcode: '',
    buildingId: '',
  };
  const { add, read, renew } = createRecordCache({
    key: (id) => `one_${id}`,
    decode: (json) => json as typeof made,
    documentsOf: () => [],
    lists: [],
    subTT: 'UpdateOne',
    bucket: () => 'global',
  });
  await commit(add(made));
  expect(await read(placeholder)).toEqual(made);
  const sent = { ...made, serviceRequestId: '17' };
  const steps = (await renew(sent)).flatMap((group) =>
    typeof group === 'function' ? group(() => false) : group,
  );
  // Nothing is announced here: the news is still on its way.
  await transact(VALUES, 'readwrite', (transaction) => applySteps(transaction, steps));
  expect(await read(placeholder)).toEqual(sent);
});

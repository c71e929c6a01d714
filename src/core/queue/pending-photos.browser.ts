import { beforeEach, expect, test } from 'vitest';
import { provide } from '../../device/bridge.ts';
import { webServices } from '../../device/web/services.ts';
import { TABLES } from '../store/database.ts';
import { insertPendingPhotos, logPendingPhoto, type PendingPhoto } from './pending-photos.ts';
import { announce, commit, getKV } from '../store/store.ts';

beforeEach(() => {
  provide(webServices({ database: crypto.randomUUID(), tables: TABLES }));
  announce(['lowPendingPhotos']);
});

const photo = (uniqueDocumentId: string) => ({ uniqueDocumentId }) as PendingPhoto;

async function shown(recordIds: string[], ...documents: string[]): Promise<string[]> {
  const all = await insertPendingPhotos(recordIds, documents.map(photo));
  return all.map(({ uniqueDocumentId }) => uniqueDocumentId);
}

test('a photo is shown with its record until the server lists it', async () => {
  await commit([
    logPendingPhoto('new', photo('B')),
    logPendingPhoto('7', photo('C')),
    logPendingPhoto('8', photo('D')),
  ]);
  expect(await shown(['new'])).toEqual(['B']);
  expect(await shown(['new', '7'])).toEqual(['B', 'C']);
  expect(await shown(['new', '7'], 'A', 'B')).toEqual(['A', 'B', 'C']);
  expect(JSON.parse(await getKV('lowPendingPhotos'))).toEqual({ 7: [photo('C')], 8: [photo('D')] });
});

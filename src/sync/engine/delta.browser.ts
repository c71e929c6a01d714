import { beforeEach, expect, test } from 'vitest';
import { setPMO } from '../../core/session/session.ts';
import { beginStay } from '../../core/session/stay.ts';
import { TABLES } from '../../core/store/database.ts';
import { provide } from '../../device/bridge.ts';
import { webServices } from '../../device/web/services.ts';
import { loadChanged, type Collection, type Row } from './delta.ts';
import { startRun } from './run.ts';

beforeEach(async () => {
  provide(webServices({ database: crypto.randomUUID(), tables: TABLES }));
  await setPMO({ userId: 1, endpoint: 'server.example' });
  beginStay();
});

test('what comes without a change code may always have changed', async () => {
  const rows: Row[] = [
    { id: '1', code: '' },
    { id: '2', code: '7' },
  ];
  const read: string[] = [];
  const collection: Collection<Row> = {
    key: 'list',
    code: async () => undefined,
    keep: (reply) => [['list', reply]],
    doing: 'Loading',
    decodeRow: (row) => row as Row,
    recordKey: (id) => id,
    keysOf: ({ id }) => [id],
    async load({ id, code }) {
      read.push(id);
      return [[id, 'record', code]];
    },
  };
  const list = { hashcode: '', timestamp: '', rows };
  const load = () =>
    startRun('background', (run) =>
      loadChanged(run, { list, text: JSON.stringify({ data: rows }) }, collection),
    );
  expect(await load()).toBe('stored');
  expect(await load()).toBe('stored');
  expect(read).toEqual(['1', '2', '1']);
});

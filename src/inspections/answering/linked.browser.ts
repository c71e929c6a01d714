import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { hasCalls } from '../../core/queue/queue.ts';
import { commit } from '../../core/store/store.ts';
import { registerPages, resetTo, transition } from '../../kit/pages.ts';
import { createRecordCache } from '../../records/cache/record-cache.ts';
import { create, type Alongside, type Editable } from '../../records/save.ts';
import { aChange } from '../../testing/change.ts';
import { startClient } from '../../testing/client.ts';
import { find } from '../../testing/screen.ts';
import { registerInspections } from '../register.ts';
import { inspections, myInspections } from '../repository.ts';
import { keepOrder } from './linked.ts';

const INSPECTION = {
  serviceRequestId: 17,
  inspectionTitle: 'Walk',
  buildingId: 40,
  status: 'Open',
  bodyQuestions: [{ inputId: 'q_1', inputType: 'singleLineResponse', sectionId: 1 }],
};

const orders = createRecordCache({
  key: (id) => `wo_7_${id}`,
  decode: (json) => json as Editable,
  documentsOf: () => [],
  lists: [],
  subTT: 'UpdateWO',
  bucket: () => 'workorders',
});

registerPages({ pageMenu: async () => ({ markup: '<h1>Menu</h1>' }) });
registerInspections();

beforeEach(() => resetTo('pageMenu'));

test('What came of an answer counts as a change of the inspection while it waits, and when it is refused', async () => {
  let isOnline = false;
  await startClient({
    session: { showInspections: true },
    server: ({ subTT }) => {
      if (!isOnline) return undefined;
      return subTT === 'NewWO' ? { success: false, message: ['The building is closed.'] } : {};
    },
  });
  onTestFinished(async () => {
    await resetTo('pageMenu');
  });
  await commit([
    [inspections.key('17'), JSON.stringify({ data: [INSPECTION] })],
    [myInspections.key, JSON.stringify({ data: [INSPECTION] })],
  ]);
  const id = 'VANTROIDENTWOID1VANTROIDENTWOID';
  const order = { serviceRequestId: id, externalMapping: id, fcode: '', buildingId: '40' };
  const inspection = (await inspections.read('17'))!;
  const link = keepOrder(inspection, inspection.bodyQuestions[0]!);
  await create(orders, order, aChange({ subTT: 'NewWO' }), link as Alongside<Editable>);
  await transition('pageInspections');
  await vi.waitFor(() => expect(find('inspli_0')!.textContent).toContain('Waiting to be sent'));
  await transition('pageInspEdit', { id: '17' });
  await vi.waitFor(() => expect(find('inspTop')!.textContent).toContain('Waiting to be sent'));

  isOnline = true;
  await hasCalls();
  // A no counts once it is said again later.
  const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000);
  onTestFinished(() => later.mockRestore());
  await hasCalls();
  await vi.waitFor(() =>
    expect(find('inspActions')!.textContent).toContain('has refused a change'),
  );
  expect(find('historyListInsp')!.textContent).toContain('New Work Order created refused');
});

import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { hasCalls } from '../../core/queue/queue.ts';
import { commit } from '../../core/store/store.ts';
import { registerPages, resetTo, transition } from '../../kit/pages.ts';
import { create } from '../../records/save.ts';
import { aChange } from '../../testing/change.ts';
import { startClient } from '../../testing/client.ts';
import { find, shows } from '../../testing/screen.ts';
import { registerWorkOrders } from '../../workorders/register.ts';
import { workOrders } from '../../workorders/repository.ts';
import { decodeWorkOrder } from '../../workorders/work-order.ts';
import { registerInspections } from '../register.ts';
import { inspections, myInspections } from '../repository.ts';
import { keepOrder } from './linked.ts';

const INSPECTION = {
  serviceRequestId: 17,
  inspectionTitle: 'Walk',
  buildingId: 40,
  status: 'Open',
  bodyQuestions: [1, 2].map((id) => ({
    inputId: `q_${id}`,
    answerId: `a${id}`,
    inputType: 'singleLineResponse',
    text: `Question ${id}`,
    sectionId: 1,
  })),
};

registerPages({ pageMenu: async () => ({ markup: '<h1>Menu</h1>' }) });
registerInspections();
registerWorkOrders();

beforeEach(() => resetTo('pageMenu'));

/** Waits until the text is shown at the first question, and at no other. */
const firstQuestionSays = (text: string) =>
  vi.waitFor(() => {
    const answers = [...document.querySelectorAll<HTMLElement>('.answer')];
    expect(answers.map(({ innerText }) => innerText.includes(text))).toEqual([true, false]);
  });

test('What came of an answer counts as a change of the inspection while it waits, and when it is refused', async () => {
  let isOnline = false;
  await startClient({
    session: { showInspections: true },
    server: ({ subTT }) => {
      if (!isOnline) return undefined;
      if (subTT === 'NewWO') return { success: false, message: ['The building is closed.'] };
      return { data: [{ ...INSPECTION, fcode: 2, status: 'Reopened' }] };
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
  const order = decodeWorkOrder({ serviceRequestId: id, externalMapping: id, details: 'Leak' });
  const inspection = (await inspections.read('17'))!;
  const link = keepOrder(inspection, inspection.bodyQuestions[0]!);
  await create(workOrders, order, aChange({ subTT: 'NewWO', srrobjid: 'a1' }), link);
  await transition('pageInspections');
  await vi.waitFor(() => expect(find('inspli_0')!.textContent).toContain('Waiting to be sent'));
  await transition('pageInspEdit', { id: '17' });
  await vi.waitFor(() => expect(find('inspTop')!.textContent).toContain('Waiting to be sent'));
  await firstQuestionSays('Pending WO');

  isOnline = true;
  await hasCalls();
  // The server has to refuse a call twice, some time apart, before it counts.
  const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000);
  onTestFinished(() => later.mockRestore());
  await hasCalls();
  await vi.waitFor(() =>
    expect(find('inspActions')!.textContent).toContain('has refused a change'),
  );
  await shows('inspDetailsList', 'Reopened');
  expect(find('historyListInsp')!.textContent).toContain('refused');
  expect(find('workordersListInsp')!.textContent).toMatch(/New work order “Leak”.*Refused/s);
  // The server's copy of the inspection doesn't have it.
  await firstQuestionSays('Refused');
});

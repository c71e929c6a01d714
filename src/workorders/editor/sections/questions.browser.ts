import { beforeEach, expect, test, vi } from 'vitest';
import { getBuildingTag } from '../../../buildings/buildings.ts';
import { getCalls } from '../../../core/queue/queue.ts';
import { getPMO } from '../../../core/session/session.ts';
import { transact } from '../../../core/store/database.ts';
import { commit, onChanged } from '../../../core/store/store.ts';
import { registerPages, resetTo, transition } from '../../../kit/pages.ts';
import { queuedParameters } from '../../../testing/change.ts';
import { startClient } from '../../../testing/client.ts';
import { choose, field, press, type } from '../../../testing/screen.ts';
import { registerWorkOrders } from '../../register.ts';
import { workOrders } from '../../repository.ts';

const ORDER = {
  serviceRequestId: 17,
  categoryIssueId: 5,
  categoryIssue: 'Too Hot',
  buildingId: 40,
  status: 'Open',
  details: 'Like an oven',
  assignToSelected: 7501,
  isResourceRequest: false,
  formData: {
    editable: 'true',
    onStatus: 'new',
    questions: [
      { inputType: 'Numeric', valueType: 'Number', label: 'Temperature', fieldName: 'degrees' },
      { inputType: 'Text Area', label: 'Remarks', fieldName: 'remarks', savedValue: 'Sunny' },
    ],
  },
  questions: [{ inputId: 'q1', inputType: 'singleLineResponse', text: 'Who has the key?' }],
};
const BUILDING = {
  buildingId: 40,
  issueTypes: [
    { id: 5, name: 'Too Hot', category: 'HVAC', categoryId: 1, showCategory: true },
    { id: 6, name: 'Leak', category: 'Plumbing', categoryId: 2, showCategory: true },
    { id: 7, name: 'Other', showCategory: true },
  ],
};
const TEMPLATE = {
  onStatus: 'New',
  questions: [
    {
      inputId: 'q9',
      inputType: 'singleAnswerRadio',
      text: 'Is it still running?',
      isRequired: true,
      options: [{ id: 'y', title: 'Yes' }],
    },
  ],
};

registerWorkOrders();
registerPages({ pageMenu: async () => ({ markup: '<h1>Menu</h1>' }) });

let said: readonly string[] = [];

beforeEach(async () => {
  ({ said } = await startClient({
    session: { partyId: 7501, workOrderEdit: true },
    press: () => 2,
  }));
  await commit([
    [workOrders.key('17'), JSON.stringify({ data: [ORDER] })],
    [getBuildingTag('40'), JSON.stringify({ data: [BUILDING] })],
    [
      `incidentTemplates_${getPMO().id}`,
      JSON.stringify({ data: [{ templateId: 3, categoryIssueIds: [6] }] }),
    ],
    [`incidentTemplate_${getPMO().id}_3`, JSON.stringify({ data: [TEMPLATE] })],
  ]);
  await open();
});

async function open(): Promise<void> {
  await resetTo('pageMenu');
  await transition('pageWOEdit', { id: '17' });
  await field('liForm');
}

test('Answers are saved form by form, and are there again without a network', async () => {
  await type('frmEl_0', '81.50');
  await type('q1', 'The porter');
  await press('btnSaveForm');
  await vi.waitFor(async () => expect(await getCalls()).toHaveLength(1));
  await open();
  expect((await field('frmEl_0')).value).toBe('81.5');
  expect((await field('q1')).value, 'typed, not saved').toBe('The porter');
  await press('btnSaveCustomQuestionsWo');
  await vi.waitFor(async () => expect(await getCalls()).toHaveLength(2));
  expect(await queuedParameters()).toMatchObject([
    { fsbmt: 'submitForm', degrees: '81.5', remarks: 'Sunny' },
    { fsbmt: 'submitUpdateForm', q1: 'The porter' },
  ]);
  expect((await workOrders.read('17'))!.questions).toMatchObject([{ value: 'The porter' }]);
});

test('While a saved answer is read again, another tap on Save doesn’t bring back the one from before', async () => {
  await type('q1', 'The porter');
  const saved = new AbortController();
  onChanged(() => {
    saved.abort();
    // Whoever reads waits for this transaction.
    void transact(['values'], 'readwrite', async (transaction) => {
      for (let turn = 0; turn < 500; turn += 1) await transaction.objectStore('values').count();
    });
  }, saved.signal);
  const button = await field('btnSaveCustomQuestionsWo');
  button.click();
  await vi.waitFor(async () => expect(await getCalls()).toHaveLength(1));
  await press('btnSaveCustomQuestionsWo');
  expect((await field('q1')).value).toBe('The porter');
  // If the first save was over by then, the same answer is saved once more.
  const answers = (await queuedParameters()).map(({ q1 }) => q1);
  expect(new Set(answers)).toEqual(new Set(['The porter']));
});

test('Another type of issue takes its questions along, in one step with the details', async () => {
  const categories = (await field('ddWOIssueTypeCategory')).querySelectorAll('option');
  expect(Array.from(categories, ({ text }) => text)).toEqual(['-- Select --', 'HVAC', 'Plumbing']);
  await choose('ddWOIssueTypeCategory', 'Plumbing');
  await press('btnSaveDetails');
  await vi.waitFor(() => expect(said).toEqual(['Please select an issue type']));
  await choose('ddWOIssueType', 'Leak');
  await field('q9');
  await press('btnSaveDetails');
  await vi.waitFor(() => expect(said.at(-1)).toBe('Question 1 is required'));
  expect(await queuedParameters()).toEqual([]);

  (await field('q9')).querySelector('input')!.click();
  await press('btnSaveDetails');
  await vi.waitFor(async () => expect(await getCalls()).toHaveLength(2));
  expect(await queuedParameters()).toMatchObject([
    { fsbmt: 'submitSaveDetails', id_issue: '6', prm_details: 'Like an oven' },
    { fsbmt: 'submitUpdateForm', q9: 'y' },
  ]);
  const order = await workOrders.read('17');
  expect(order).toMatchObject({ categoryIssue: 'Leak', formData: { questions: [] } });
  expect(order!.questions).toMatchObject([{ inputId: /^WOF/, options: [{ selected: true }] }]);
});

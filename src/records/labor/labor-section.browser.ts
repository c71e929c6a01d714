import { expect, test } from 'vitest';
import { decodeBuilding } from '../../buildings/building.ts';
import { startClient } from '../../testing/client.ts';
import { enter, find, press } from '../../testing/screen.ts';
import { showSection } from '../../testing/section.ts';
import { laborSection } from './labor-section.ts';

const IDS = {
  section: 'labor',
  hours: 'hours',
  rate: 'rate',
  markup: 'markup',
  note: 'note',
  isBillable: 'billable',
  billTo: 'payer',
  add: 'add',
};
const LISTS = {
  laborRates: [{ id: 31, name: 'Engineer', cost: 68, defaultMarkup: 41 }],
  laborMarkups: [{ id: 41, name: 'Administration' }],
};
const PAYERS = [
  { id: '0', name: 'Select' },
  { id: '5', name: 'Larkin' },
];

async function open(building: object = {}, payers: typeof PAYERS = []) {
  const { said } = await startClient({ session: { partyId: 7501 } });
  const known = { building: decodeBuilding({ ...LISTS, ...building }), payers };
  return {
    said,
    ...(await showSection(
      laborSection(IDS, () => true),
      known,
    )),
  };
}

const add = () => press('add');

test('Hours go out as typed, at the charge that is shown', async () => {
  const { saved } = await open();
  enter('rate', '1');
  enter('hours', '0.50');
  enter('note', 'Valve');
  await add();
  expect(find('hours')!.value).toBe('1');
  enter('hours', '2');
  find('billable')!.click();
  await add();
  expect(saved).toEqual([
    {
      fsbmt: 'submitAddLabor',
      lprty: '7501',
      lhrs: '0.50',
      note: 'Valve',
      billable: true,
      lcost: 68,
      lrate: '31',
      chrg: '41',
      pending: 'Added Labor: 0.50 hours of labor (Engineer) pending',
    },
    {
      fsbmt: 'submitAddLabor',
      lprty: '7501',
      lhrs: '2',
      note: '',
      billable: '',
      lcost: 0,
      lrate: '0',
      chrg: '0',
      pending: 'Added Labor: 2 hours of labor (-- Select Labor Rate --) pending',
    },
  ]);
});

test('What is no amount of hours stays in its field, and the user is told', async () => {
  const { said, saved } = await open();
  const wrong = ['', '0', '-1', '1-2', '1,500', '1234567'];
  for (const hours of wrong) {
    enter('hours', hours);
    await add();
    expect(find('hours')!.value).toBe(hours);
  }
  expect(said).toEqual(wrong.map(() => 'Please enter a valid hours amount'));
  expect(saved).toEqual([]);
});

test('Where the building alone decides what is billed, nobody ticks it', async () => {
  const { saved } = await open({ showBillableFlag: 'false', billableFlagDefault: false });
  expect(find('billable')).toBeNull();
  await add();
  expect(saved).toMatchObject([{ billable: '' }]);
});

test('Where costs are shared out, somebody has to be billed', async () => {
  const { said, saved } = await open({}, PAYERS);
  await add();
  expect(said).toEqual(['Please select BILL TO']);
  expect(saved).toEqual([]);
  enter('payer', '1');
  await add();
  expect(saved).toMatchObject([{ billing_to_org_id: '5' }]);
});

import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { decodeBuilding } from '../buildings/building.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { startClient } from '../testing/client.ts';
import { find, press } from '../testing/screen.ts';
import { showSection } from '../testing/section.ts';
import { timerSection } from './timer-section.ts';

const BUILDING = decodeBuilding({
  hasMobileTimeTracking: true,
  mobileTimeTrackingMinHrs: 2,
  laborRates: [{ id: 31, name: 'Engineer', cost: 68 }],
  defaultLaborRate: 31,
});

const INSPECTIONS = {
  module: 'inspections',
  name: 'Insp',
  words: { record: 'the Inspection', timer: 'Inspection', short: 'task' },
  mayStart: () => true,
  isHeld: () => false,
  begin: () => undefined,
} as const;
const CLOCK = {
  id: '17',
  module: 'inspections',
  status: 'stopped',
  ticks: 4800,
  since: 0,
} as const;

test('Time that is never billed goes as it was recorded, without a rate', async () => {
  await startClient({ session: { partyId: 7501 } });
  const { saved } = await showSection(timerSection({ ...INSPECTIONS, isNeverBilled: true }), {
    building: BUILDING,
    timer: { clock: CLOCK, other: undefined },
  });
  expect(find('divStoppedStateInsp')!.textContent).not.toMatch(/billable|rate/i);
  await press('btnInspCommitTimer');
  expect(saved).toMatchObject([
    {
      fsbmt: 'submitAddLabor',
      lprty: '7501',
      isTimeTracking: true,
      billable: '',
      lcost: 0,
      lrate: '0',
      chrg: '0',
      lhrs: 1.33,
      timeTrackingOrigHrs: 1.33,
    },
  ]);
});

test('Recorded time with a comma is not ten times as much, and none is made of what is no number', async () => {
  const { said } = await startClient();
  const { saved } = await showSection(timerSection(INSPECTIONS), {
    building: BUILDING,
    timer: { clock: CLOCK, other: undefined },
  });
  const [hours, minutes] = find('txtRecordedTimeInsp')!.querySelectorAll('input');
  await userEvent.fill(minutes!, '');
  await userEvent.fill(hours!, '1-');
  await press('btnInspCommitTimer');
  expect([said, hours!.value, saved]).toEqual([[STRINGS.ENTER_VALID_HOURS], '1-', []]);
  await userEvent.fill(hours!, '1,5');
  await press('btnInspCommitTimer');
  expect(saved).toMatchObject([{ timeTrackingOrigHrs: 1.5 }]);
});

test.each([
  ['no longer has time tracked', decodeBuilding({})],
  ['is not on the device', undefined],
])(
  'A started clock stays until its time is committed, also where the building %s',
  async (_, building) => {
    await startClient();
    const section = timerSection({ ...INSPECTIONS, mayStart: () => false });
    const show = (clock: object | undefined) =>
      showSection(section, { building, timer: { clock: clock as typeof CLOCK, other: undefined } });
    await show(CLOCK);
    expect(find('btnInspCommitTimer')).not.toBeNull();
    for (const over of [undefined, { ...CLOCK, status: 'commited' }]) {
      await show(over);
      expect(find('liInspTimeTracking')).toBeNull();
    }
  },
);

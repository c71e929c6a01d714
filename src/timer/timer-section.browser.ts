import { expect, test } from 'vitest';
import { decodeBuilding } from '../buildings/building.ts';
import { startClient } from '../testing/client.ts';
import { find, press, showSection } from '../testing/section.ts';
import { timerSection } from './timer-section.ts';

const BUILDING = decodeBuilding({
  hasMobileTimeTracking: true,
  mobileTimeTrackingMinHrs: 2,
  laborRates: [{ id: 31, name: 'Engineer', cost: 68 }],
  defaultLaborRate: 31,
});

test('Time that is never billed goes as it was recorded, without a rate', async () => {
  await startClient({ session: { partyId: 7501 } });
  const clock = {
    id: '17',
    module: 'inspections',
    status: 'stopped',
    ticks: 4800,
    since: 0,
  } as const;
  const section = timerSection({
    module: 'inspections',
    name: 'Insp',
    words: { record: 'the Inspection', timer: 'Inspection', short: 'task' },
    isOffered: () => true,
    isHeld: () => false,
    begin: () => undefined,
    isNeverBilled: true,
  });
  const { saved } = await showSection(section, {
    building: BUILDING,
    timer: { clock, other: undefined },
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

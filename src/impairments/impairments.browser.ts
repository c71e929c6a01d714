import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { getSummaryTag } from '../buildings/buildings.ts';
import { setLastAccessedBuilding } from '../buildings/last-building.ts';
import { setOnline } from '../core/requests/online.ts';
import { updatePMO } from '../core/session/session.ts';
import { commit } from '../core/store/store.ts';
import { formatDateQor } from '../core/text/dates.ts';
import { currentPage, goBackOne, registerPages, resetTo, transition } from '../kit/pages.ts';
import { startRun } from '../sync/engine/run.ts';
import { startClient } from '../testing/client.ts';
import { choose, enter, find, press, shows, type } from '../testing/screen.ts';
import { decodeImpairment } from './impairment.ts';
import { loadImpairmentTypes } from './loaders.ts';
import { registerImpairments } from './register.ts';
import {
  getLastImpairmentType,
  impairments,
  impairmentTypes,
  setLastImpairmentType,
} from './repository.ts';

const TYPES = {
  impairmentTypeData: [
    { id: 1, name: 'Other', profileId: 0 },
    { id: 2, name: 'Elevator', profileId: 0 },
  ],
  notificationProfileData: [],
  bldgData: [],
};
const ME = 70;
const OPEN = { site: 40, assignToId: ME, impairmentTypeId: 2, status: 'Open' };

/** What else the server sends with the types. */
let also: object;
/** Undefined while the server says that there are some, but doesn't send them. */
let impairmentData: readonly object[] | undefined;
let said: readonly string[];
/** The button that the user presses when asked. */
let answer: () => number | Promise<number>;

registerPages({ pageMenu: async () => ({ markup: '<h1>Menu</h1>' }) });
registerImpairments();

beforeEach(async () => {
  await resetTo('pageMenu');
  also = {};
  impairmentData = [{ ...OPEN, id: 501, serviceRequestId: 1 }];
  answer = () => 1;
  ({ said } = await startClient({
    session: {
      partyId: ME,
      showImpairments: true,
      impairmentStatuses: [{ id: 'Open' }],
      configsImpairment: { duration: 24 },
    },
    press: () => answer(),
    server: ({ subTT }) =>
      subTT === 'getImpairmentTypes'
        ? { ...TYPES, ...also }
        : { impairmentData, listSize: impairmentData?.length ?? 1, timestamp: 1700 },
  }));
  onTestFinished(async () => {
    await resetTo('pageMenu');
  });
  const buildings = ['Harbor', 'Mill'].map((buildingName, index) => ({
    buildingId: 40 + index,
    buildingName,
    hasImpairmentModule: true,
  }));
  await commit([[getSummaryTag('namesForImpairments'), JSON.stringify(buildings)]]);
});

const chosen = (id: string) =>
  (find(id) as unknown as HTMLSelectElement | null)?.selectedOptions[0]?.text.trim();

test('a half-filled form stays with its building and type, wherever the user has been since', async () => {
  await setLastAccessedBuilding('40');
  await transition('pageImpairmentCreate');
  // The phone had no types.
  await vi.waitFor(() => expect(find('ddNewImpType')!.textContent).toContain('Elevator'));
  enter('txtNewImpSystem', 'Lift 3');
  await resetTo('pageMenu');
  await setLastAccessedBuilding('41');
  await transition('pageImpairmentCreate');
  await vi.waitFor(() => expect(find('txtNewImpSystem')!.value).toBe('Lift 3'));
  expect(chosen('ddNewImpBuilding')).toBe('Harbor');
});

test('a building without types of impairments says so once the types are known, and before that they are awaited', async () => {
  const profiles = [{ id: 8, groupId: 1, contacts: [] }];
  const known = {
    impairmentTypeData: [{ id: 3, name: 'Sprinklers', profileId: 8 }],
    notificationProfileData: profiles,
    bldgData: [
      { id: 40, groupId: 1 },
      { id: 41, groupId: 2 },
    ],
  };
  also = { impairmentTypeData: undefined, listSize: 1 };
  await transition('pageImpairmentCreate');
  await vi.waitFor(() => expect(find('ddNewImpType')).not.toBeNull());
  const says = (text: string) =>
    vi.waitFor(() => expect(find('impCreateContent')!.textContent).toContain(text));
  enter('ddNewImpBuilding', '2');
  await says('The types of impairments are not on this device yet');
  also = known;
  setOnline(false);
  setOnline(true);
  await says('This building has no types of impairments');
  enter('ddNewImpBuilding', '1');
  await says('Sprinklers');
});

test('an impairment can be created as soon as a building has any', async () => {
  const isOffered = () => Boolean(find('btnCreateImpairment')?.checkVisibility());
  const key = getSummaryTag('namesForImpairments');
  const mill = { buildingId: 41, buildingName: 'Mill' };
  await commit([[key, JSON.stringify([mill])]]);
  await transition('pageImpairments');
  await vi.waitFor(() => expect(find('impList')).not.toBeNull());
  expect(isOffered()).toBe(false);
  await commit([[key, JSON.stringify([{ ...mill, hasImpairmentModule: true }])]]);
  await vi.waitFor(() => expect(isOffered()).toBe(true));
});

/** Ann has to be notified of sprinklers that are shut off in the first building. */
const ANN = {
  impairmentTypeData: [{ id: 3, name: 'Sprinklers', profileId: 8 }],
  notificationProfileData: [
    { id: 8, groupId: 1, contacts: [{ contactTypeId: 1, isCreated: true }] },
  ],
  bldgData: [{ id: 40, groupId: 1, keyContacts: [{ id: 9, name: 'Ann', contactTypeId: 1 }] }],
};

test('a form that was left open overnight shows who has to be called once more', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 30, 16) });
  onTestFinished(() => void vi.useRealTimers());
  also = ANN;
  await startRun('record', loadImpairmentTypes);
  await transition('pageImpairmentCreate');
  await vi.waitFor(() => expect(find('ddNewImpType')).not.toBeNull());
  enter('ddNewImpBuilding', '1');
  enter('ddNewImpType', '1');
  find('chk_9_create')!.click();
  expect(find('chk_9_create')!.checked).toBe(true);
  vi.setSystemTime(new Date(2026, 11, 31, 8));
  document.dispatchEvent(new Event('visibilitychange'));
  expect(find('chk_9_create')!.checked).toBe(false);
});

test('a phone whose time is set back while the form is open keeps nobody from planning for now', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 30, 16) });
  onTestFinished(() => void vi.useRealTimers());
  await transition('pageImpairmentCreate');
  await vi.waitFor(() => expect(find('txtNewImpStart')).not.toBeNull());
  vi.setSystemTime(new Date(2026, 11, 30, 14));
  await userEvent.fill(find('txtNewImpStart')!, '2026-12-30T14:10');
  await userEvent.click(find('txtNewImpSystem')!);
  expect([said, find('txtNewImpStart')!.value]).toEqual([[], '2026-12-30T14:10']);
});

test('a duration that follows from start and end keeps nobody in its field', async () => {
  await transition('pageImpairmentCreate');
  await vi.waitFor(() => expect(find('txtNewImpStart')).not.toBeNull());
  const day = formatDateQor(new Date(Date.now() + 24 * 60 * 60 * 1000));
  await userEvent.fill(find('txtNewImpStart')!, `${day}T01:00`);
  await userEvent.fill(find('txtNewImpRestored')!, `${day}T21:00`);
  const hours = find('txtNewImpDuration')!.querySelector('input')!;
  expect(hours.value).toBe('20');
  await userEvent.click(hours);
  await userEvent.click(find('txtNewImpSystem')!);
  expect(said).toEqual([]);

  const refused = ['Please choose a duration from 0:01 to 8:00.'];
  await userEvent.fill(hours, '9');
  await userEvent.click(find('txtNewImpSystem')!);
  await vi.waitFor(() => expect([said, document.activeElement]).toEqual([refused, hours]));
  expect(hours.value).toBe('20');
  await userEvent.click(find('txtNewImpSystem')!);
  expect([said, document.activeElement]).toEqual([refused, find('txtNewImpSystem')]);
});

test('an answer that lacks whom to tell takes away nobody who was known', async () => {
  const load = () => startRun('record', loadImpairmentTypes);
  const sprinklers = { impairmentTypeData: [{ id: 3, name: 'Sprinklers', profileId: 8 }] };
  const profiles = [{ id: 8, groupId: 1, contacts: [] }];
  also = { ...sprinklers, notificationProfileData: profiles, bldgData: [{ id: 40, groupId: 1 }] };
  await load();
  also = { ...sprinklers, notificationProfileData: undefined, bldgData: null };
  await load();
  const { types, profiles: kept, buildings } = (await impairmentTypes.read())!;
  expect([types, kept, buildings].map((all) => all?.length)).toEqual([1, 1, 1]);
});

const until = (hour: number) => ({
  durationHours: hour - 9,
  estimatedDateRestored: `2026-12-30 ${hour}:00:00`,
});

const RESTORED = { status: 'Restored', isRestored: true, dateRestored: '2026-12-30 10:30:00' };

test.each<[string, object, string, object, string]>([
  ['extended', until(13), '01:00 PM', until(14), 'operating hours'],
  ['restored', RESTORED, '10:30 AM', { ...RESTORED, ...until(11) }, 'is restored already'],
])('an extension follows on one that others have %s while the user was asked', async (...one) => {
  const [, others, shown, expected, heard] = one;
  impairmentData = undefined;
  const hours = { buildingHoursEnabled: true, startTime: '08:00', endTime: '10:00' };
  const harbor = { buildingId: 40, buildingName: 'Harbor', buildingHours: hours };
  await commit([[getSummaryTag('namesForImpairments'), JSON.stringify([harbor])]]);
  const id = 'VANTROIDENTIMPID1';
  const plan = { ...OPEN, id, serviceRequestId: id, startDate: '2026-12-30 09:00:00' };
  await commit(impairments.add(decodeImpairment({ ...plan, ...until(11) })));
  await transition('pageImpairmentEdit', { id });
  await type('txtEditImpDurationExtend', '1');
  answer = async () => {
    const stored = (await impairments.read(id))!;
    await commit(await impairments.change(stored, (now) => ({ ...now, ...others })));
    await shows('impEditTimeDuration', shown);
    answer = () => 2;
    return 2;
  };
  await press('btnExtendImp');
  await vi.waitFor(() => expect(said.at(-1)).toContain(heard));
  expect(await impairments.read(id)).toMatchObject(expected);
});

test('the type of the one last opened is remembered', async () => {
  await transition('pageImpairments');
  await vi.waitFor(() => expect(find('impli_0')).not.toBeNull());
  await transition('pageImpairmentEdit', { id: '1' });
  await vi.waitFor(async () => expect(await getLastImpairmentType()).toBe('2'));
});

test('without statuses to choose from all impairments are listed', async () => {
  await updatePMO({ impairmentStatuses: [] });
  impairmentData = ['Open', 'Restored'].map((status, index) => ({
    ...OPEN,
    status,
    id: index + 1,
    serviceRequestId: index + 1,
  }));
  await transition('pageImpairments');
  await vi.waitFor(() => expect(find('impli_1')?.textContent).toContain('Restored'));
  expect(find('ddStatusImp')).toBeNull();
});

test('what is out of service is open, overdue or not; that of others is a tap away', async () => {
  const ANN = 71;
  impairmentData = [
    { ...OPEN, status: 'Overdue' },
    { ...OPEN, status: 'Extended', assignToId: ANN },
    { ...OPEN, assignToId: ANN, site: 41, impairmentTypeId: 1 },
    { ...OPEN, status: 'Restored', assignToId: ANN },
  ].map((one, index) => ({ ...one, id: index + 1, serviceRequestId: index + 1 }));
  const impairmentStatuses = ['Open', 'Restored'].map((id) => ({ id, name: id }));
  await updatePMO({ impairmentStatuses });
  await transition('pageImpairments');
  await shows('impli_0', 'Overdue');
  await choose('ddStatusImp', 'Restored');
  await shows('impListContent', '1 “Restored” without the other filters');
  find('impListContent')!.querySelector<HTMLElement>('.message button')!.click();
  await shows('impli_0', 'Restored');
  await choose('ddStatusImp', 'Open');
  await vi.waitFor(() => expect(find('impList')!.children).toHaveLength(3));
});

test('who finds only the type last opened sees how many more are theirs, and these alone as well', async () => {
  const ANN = 71;
  impairmentData = [
    OPEN,
    { ...OPEN, impairmentTypeId: 1 },
    { ...OPEN, site: 41, status: 'Scheduled' },
    { ...OPEN, impairmentTypeId: 1, assignToId: ANN },
    { ...OPEN, impairmentTypeId: 1, status: 'Restored' },
  ].map((one, index) => ({ ...one, id: index + 1, serviceRequestId: index + 1 }));
  await startRun('record', loadImpairmentTypes);
  await setLastAccessedBuilding('40');
  await setLastImpairmentType('2');
  await transition('pageImpairments');
  const offer = () => find('impListContent')!.querySelector<HTMLElement>('#impList + button');
  const count = (rows: number) =>
    vi.waitFor(() => expect(find('impList')!.children).toHaveLength(rows));
  await vi.waitFor(() => expect(offer()?.textContent).toBe('See 2 More of Yours'));
  await count(1);
  offer()!.click();
  await count(3);
  expect(offer()).toBeNull();

  find('impli_2')!.click();
  await vi.waitFor(() => expect(currentPage()).toBe('pageImpairmentEdit'));
  await goBackOne();
  await count(3);
  await choose('ddTypeImp', 'Other');
  await vi.waitFor(() => expect(offer()?.textContent).toBe('See 2 More of Yours'));
  await count(1);
});

test('what was made here is there although the list has never come', async () => {
  impairmentData = undefined;
  const id = 'VANTROIDENTIMPID1';
  const made = decodeImpairment({ ...OPEN, siteName: 'Mill', id, serviceRequestId: id });
  await commit(impairments.add(made));
  await transition('pageImpairments');
  await vi.waitFor(() => expect(find('impli_0')?.textContent).toContain('Mill'));
  enter('ddBuildingImp', '2');
  await vi.waitFor(() => expect(find('impListContent')!.textContent).toContain('not be loaded'));
});

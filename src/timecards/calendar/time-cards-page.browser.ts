import { beforeEach, expect, test, vi } from 'vitest';
import { delTransact, getCalls, getRefusedCalls, hasCalls } from '../../core/queue/queue.ts';
import { stay } from '../../core/session/stay.ts';
import { commit } from '../../core/store/store.ts';
import { useSmallDisk } from '../../testing/disk.ts';
import { currentPage, registerPages, resetTo, transition } from '../../kit/pages.ts';
import { registerTabs } from '../../kit/tabs.ts';
import { startClient, type Asked } from '../../testing/client.ts';
import { untilNoneWaits } from '../../testing/refusals.ts';
import { enter, find, shows, type } from '../../testing/screen.ts';
import { rollBack } from '../../records/roll-back.ts';
import { synchronize } from '../../sync/on-demand/mode.ts';
import { registerTimeCards } from '../register.ts';
import { timeCard } from '../repository.ts';
import { dayOn } from '../time-card.ts';

registerPages({
  pageMenu: async () => ({ markup: '<h1>Menu</h1>' }),
  pageQueueList: async () => ({ markup: '<h1>Queue</h1>' }),
});
registerTimeCards();
registerTabs({ id: 'tabMenu', page: 'pageMenu', label: 'Menu', icon: 'home' });

const timeType = (id: number, name: string, more = {}) => ({ id, name, isActive: true, ...more });
let userId = 100;
const session = () => ({
  userId: (userId += 1),
  partyId: 55,
  defaultTimeTypes: [timeType(1, 'Regular'), timeType(2, 'Overtime', { requireComment: true })],
  otherTimeTypes: [timeType(7, 'Vacation')],
  numDaysInWeek: 5,
  startDay: 1,
  trackedTimeGranurality: 15,
});

/** Wednesday. */
const NOW = new Date('2024-03-13T10:00');
const MONDAY = { date: '2024-03-11', list: [{ id: 1, code: 'R', name: 'Regular', hours: 8 }] };

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: NOW });
  return () => vi.useRealTimers();
});

/** The server sends the time card and accepts no calls, unless a test says otherwise. */
async function open(client: Parameters<typeof startClient>[0] = {}, listTimeCards = [MONDAY]) {
  const server = ({ subTT }: Asked) =>
    subTT === 'GetTimeCardDataByDate' ? { listTimeCards, timestamp: 5 } : undefined;
  const started = await startClient({ session: session(), server, ...client });
  await resetTo('pageMenu');
  await transition('pageTimeCards');
  return started;
}

const days = () => [...document.querySelectorAll<HTMLElement>('#weekTableTCrd button')];
const hours = () => days().map(({ lastElementChild }) => lastElementChild!.textContent);

/** What waits for the server: day, whether submitted, hours of each type. */
async function told(): Promise<unknown[]> {
  const calls = await getCalls();
  return calls.map(({ url }) => {
    const { searchParams } = new URL(url);
    const [day, submitted, regular, overtime, vacation] = [
      'labor_date',
      'submitted',
      'hours_1',
      'hours_2',
      'hours_7',
    ].map((name) => searchParams.get(name));
    return [day, submitted, regular, overtime, ...(vacation ? [vacation] : [])];
  });
}

test('A day is typed, counted at once, and saved with what the server is told', async () => {
  const { said } = await open();
  await shows('dateName', 'Mon Mar 11');
  expect(hours()).toEqual(['8:00', '0:00', '0:00', '0:00', '0:00']);
  days()[1]!.click();
  await shows('dateName', 'Tue Mar 12');
  enter('tv1', '7');
  enter('tv2', '1');
  expect(hours()[1]).toBe('8:00');
  expect(find('weekRepHrsTCrd')!.textContent).toBe('16:00 hours');

  find('btnSaveTCard')!.click();
  await vi.waitFor(() => expect(said).toEqual(['Comment for Overtime is required']));
  await vi.waitFor(() => expect(document.activeElement).toBe(find('tc2')));
  expect(await told()).toEqual([]);
  enter('tc2', ' Boiler ');
  find('btnSaveTCard')!.click();
  await shows('calendarTCrd', 'Waiting to be sent');
  expect(find('timeDetailsSection1')!.innerText).not.toContain('Not saved yet');
  expect(await told()).toEqual([['03/12/2024', '0', '7', '1']]);
  const day = dayOn((await timeCard.read())!, '2024-03-12')!;
  expect(day.list.map(({ hours, note }) => [hours, note])).toEqual([
    [7, ''],
    [1, 'Boiler'],
  ]);
});

const isAtMenu = () => expect(currentPage()).toBe('pageMenu');
const isOn = (date: string) => expect(find('dateName')!.textContent).toBe(date);

const WAYS_OUT: [string, () => unknown, () => void][] = [
  ['Back', () => find('btnBackToMenuFromTimeCards')!.click(), isAtMenu],
  ['the phone’s Back', () => history.back(), isAtMenu],
  ['a tab', () => find('tabMenu')!.click(), isAtMenu],
  ['another day', () => days()[2]!.click(), () => isOn('Wed Mar 13')],
  ['the next week', () => find('nextWeekTCrd')!.click(), () => isOn('Mon Mar 18')],
  [
    'a week from the list',
    () => {
      find('ddWeekTCrd')!.value = '0';
      find('ddWeekTCrd')!.dispatchEvent(new Event('change'));
    },
    () => isOn('Thu Feb 1'),
  ],
];

test.each(WAYS_OUT)(
  'Who leaves unsaved hours by %s is asked first',
  async (_way, leave, hasLeft) => {
    for (const [press, kept, stays] of [
      [0, [], true],
      [1, [], false],
      [2, [['03/11/2024', '0', '4', '0']], false],
    ] as const) {
      const { said } = await open({ press: () => press });
      await shows('dateName', 'Mon Mar 11');
      enter('tv1', '4');
      leave();
      await vi.waitFor(() => expect(said).toEqual(['You have made changes in Time Card. Save?']));
      if (stays) {
        isOn('Mon Mar 11');
        expect(hours()[0]).toBe('4:00');
        await vi.waitFor(() => expect(find('ddWeekTCrd')!.value).not.toBe('0'));
      } else await vi.waitFor(hasLeft);
      expect(await told()).toEqual(kept);
    }
  },
);

test('Hours that are no number stay as they were typed, and are told before anything is saved', async () => {
  const { said } = await open();
  await shows('dateName', 'Mon Mar 11');
  enter('tv1', '7-');
  find('btnSaveTCard')!.click();
  await vi.waitFor(() => expect(said).toEqual(['Please enter a valid hours amount for Regular']));
  expect(find('tv1')!.querySelector('input')!.value).toBe('7-');
  expect(find('totalTimeDay')!.textContent).toContain('00:00');
  expect(await told()).toEqual([]);
  await vi.waitFor(() => expect(find('btnSaveTCard')!.ariaBusy).toBeNull());
  enter('tv1', '7,5');
  find('btnSaveTCard')!.click();
  await vi.waitFor(async () => expect(await told()).toEqual([['03/11/2024', '0', '7.5', '0']]));
});

test('A comment leaves the hours beside it as another phone has changed them meanwhile', async () => {
  const overtime = (hours: number) => ({
    ...MONDAY,
    list: [{ id: 2, code: 'O', name: 'Overtime', hours }],
  });
  await open({}, [overtime(1)]);
  await shows('dateName', 'Mon Mar 11');
  enter('tc2', 'Boiler');
  // Nor does what was typed and taken back count.
  for (const typed of ['2', '1']) enter('tv2', typed);
  await commit(timeCard.keep(JSON.stringify({ listTimeCards: [overtime(3)] })));
  await vi.waitFor(() => expect(hours()[0]).toBe('3:00'));
  find('btnSaveTCard')!.click();
  await shows('calendarTCrd', 'Waiting to be sent');
  expect(await told()).toEqual([['03/11/2024', '0', '0', '3']]);
});

test('Hours that are left alone stay, also if the server knows of none for a moment', async () => {
  let isWell = false;
  const received: unknown[] = [];
  await open({
    server({ subTT, fsbmt, start_date, end_date, hours_1, hours_2 }) {
      if (fsbmt) received.push([hours_1, hours_2]);
      if (subTT !== 'GetTimeCardDataByDate') return {};
      const isEmpty = start_date === end_date && !isWell;
      isWell ||= isEmpty;
      return { listTimeCards: isEmpty ? [] : [MONDAY], timestamp: 5 };
    },
  });
  await shows('dateName', 'Mon Mar 11');
  enter('tv2', '1');
  enter('tc2', 'Boiler');
  find('btnSaveTCard')!.click();
  await vi.waitFor(() => expect(received).toEqual([['8', '1']]));
});

test('Who has typed nothing new is not asked', async () => {
  const { said } = await open();
  await shows('dateName', 'Mon Mar 11');
  enter('tv1', '7');
  enter('tv1', '8');
  find('tabMenu')!.click();
  await vi.waitFor(isAtMenu);
  expect(said).toEqual([]);
});

test('Other time is added to the day, as long as a day has room for it', async () => {
  const { said } = await open();
  await shows('dateName', 'Mon Mar 11');
  find('btnAddOtherTCard')!.click();
  await vi.waitFor(() => expect(find('ddOtherTimeType')).not.toBeNull());
  enter('txtOtherTimeVal', '17');
  find('btnSaveOtherTimeTCard')!.click();
  await vi.waitFor(() => expect(said).toEqual(['You can not report more than 24 hours per day']));
  await vi.waitFor(() => expect(find('btnSaveOtherTimeTCard')!.ariaBusy).toBeNull());
  enter('txtOtherTimeVal', '2');
  find('btnSaveOtherTimeTCard')!.click();
  await shows('timeSectionBlock', 'Vacation');
  expect(hours()[0]).toBe('10:00');
  expect(find('btnAddOtherTCard')!.disabled).toBe(true);
  find('btnSaveTCard')!.click();
  await vi.waitFor(async () => expect(await told()).toEqual([['03/11/2024', '0', '8', '0', '2']]));
});

test('What the server has twice counts twice, and each entry is sent', async () => {
  const twice = { ...MONDAY, list: [...MONDAY.list, { ...MONDAY.list[0]!, hours: 2 }] };
  await open({ press: () => 2 }, [twice, { ...MONDAY, list: [{ ...MONDAY.list[0]!, hours: 1 }] }]);
  await shows('dateName', 'Mon Mar 11');
  expect(hours()[0]).toBe('11:00');
  enter('tv1_2', '3');
  find('btnSubmitTCard')!.click();
  await shows('cardStatus', 'Submitted');
  expect(hours()[0]).toBe('12:00');
  const calls = await getCalls();
  expect(calls.map(({ url }) => new URL(url).searchParams.getAll('hours_1'))).toEqual([
    ['8', '3'],
    ['8', '3'],
  ]);
});

test('A week is submitted whole, and can’t be changed until the approver sends it back', async () => {
  const { said } = await open({ press: () => 2 }, [
    MONDAY,
    { date: '2024-03-12', list: [] },
    { ...MONDAY, date: '2024-03-15' },
    { ...MONDAY, date: '2024-03-16' },
  ]);
  await shows('dateName', 'Mon Mar 11');
  enter('tv1', '6');
  find('btnSubmitTCard')!.click();
  await shows('cardStatus', 'Submitted');
  expect(said).toEqual(['Save and Submit Time Card?']);
  expect(await told()).toEqual([
    ['03/11/2024', '0', '6', '0'],
    ['03/11/2024', '1', '6', '0'],
    ['03/15/2024', '1', '8', null],
  ]);
  for (const id of ['btnSaveTCard', 'btnSubmitTCard', 'btnAddOtherTCard']) {
    expect(find(id)!.disabled, id).toBe(true);
  }
  expect(find('tv1')!.querySelector('input')!.readOnly).toBe(true);
});

test.each<[string, () => unknown]>([
  ['submits it too', () => find('btnSubmitTCard')!.click()],
  ['saves a day of it', () => find('nextWeekTCrd')!.click()],
  [
    'adds other time to it',
    async () => {
      find('btnAddOtherTCard')!.click();
      await type('txtOtherTimeVal', '2');
      await submitElsewhere();
      find('btnSaveOtherTimeTCard')!.click();
    },
  ],
])(
  'Who %s while another phone submits the week hears that theirs is not in it',
  async (_, change) => {
    const press = async () => {
      await submitElsewhere();
      return 2;
    };
    const { said } = await open({ press });
    await shows('dateName', 'Mon Mar 11');
    enter('tv1', '6');
    await change();
    await vi.waitFor(() => expect(said.at(-1)).toContain('has been submitted meanwhile'));
    isOn('Mon Mar 11');
    expect(hours()[0]).toBe('8:00');
    expect(await told()).toEqual([]);
  },
);

async function submitElsewhere(): Promise<void> {
  const list = [{ ...MONDAY.list[0]!, is_submitted: true }];
  await commit(timeCard.keep(JSON.stringify({ listTimeCards: [{ ...MONDAY, list }] })));
  // The page is up to date then, even while another one covers it.
  await timeCard.read();
}

test('A submitted week is read once, and takes along what another phone has reported', async () => {
  const days = [8, 7].map((hours, place) => ({
    date: `2024-03-1${1 + place}`,
    list: [{ ...MONDAY.list[0]!, hours }],
  }));
  const reads: unknown[] = [];
  const sent: unknown[] = [];
  let there = days;
  const server = ({ subTT, start_date, end_date, submitted, ...asked }: Asked) => {
    if (subTT === 'GetTimeCardDataByDate') reads.push([start_date, end_date]);
    if (submitted) sent.push([asked['labor_date'], submitted, asked['hours_1'], asked['hours_2']]);
    return { listTimeCards: there };
  };
  await open({ press: () => 2, server });
  await shows('dateName', 'Mon Mar 11');
  // Some servers answer more days than they were asked for.
  const others = ['08', '14', '18'].map((day) => ({
    date: `2024-03-${day}`,
    list: [{ ...MONDAY.list[0]!, hours: 5 }],
  }));
  there = [...days, ...others];
  there[0] = { ...days[0]!, list: [{ ...MONDAY.list[0]!, hours: 4 }] };
  enter('tv2', '1');
  enter('tc2', 'Boiler');
  find('btnSubmitTCard')!.click();
  await vi.waitFor(() => expect(sent).toHaveLength(4));
  expect(sent).toEqual([
    ['03/11/2024', '0', '4', '1'],
    ['03/11/2024', '1', '4', undefined],
    ['03/12/2024', '1', '7', undefined],
    ['03/14/2024', '1', '5', undefined],
  ]);
  const week = reads.filter((read) => String(read) === '03/11/2024,03/15/2024');
  expect(week).toHaveLength(1);
});

test.each([
  ['is told of each day once', '1', ['1 03/11/2024', '1 03/12/2024', '1 03/14/2024']],
  [
    'gets no week without them',
    '0',
    ['0 03/11/2024', '1 03/11/2024', '1 03/12/2024', '1 03/14/2024'],
  ],
])('A server that refuses hours %s', async (_, isSubmitted, expected) => {
  const week = [11, 12, 14].map((day) => ({ ...MONDAY, date: `2024-03-${day}` }));
  const taken: unknown[] = [];
  const server = ({ submitted }: Asked) => {
    if (submitted && submitted !== isSubmitted) taken.push(submitted);
    return {
      success: submitted !== isSubmitted,
      message: ['It is locked.'],
      listTimeCards: week,
    };
  };
  const { said } = await open({ press: () => 2, server });
  await shows('dateName', 'Mon Mar 11');
  enter('tv1', '6');
  find('btnSubmitTCard')!.click();
  await shows('cardStatus', 'Submitted');
  // Each call has half a minute.
  for (let tries = 0; tries < 12; tries += 1) {
    await hasCalls();
    vi.setSystemTime(Date.now() + 30_000);
  }
  expect(await hasCalls()).toBe(false);
  const refused = (await getRefusedCalls()).map(({ write }) => write!.parameters);
  expect(
    refused.map((told) => `${String(told['submitted'])} ${String(told['labor_date'])}`),
  ).toEqual(expected);
  expect(taken).toEqual(isSubmitted === '1' ? ['0'] : []);

  // A user who submits the week again from another day is asked about the refused hours.
  await vi.waitFor(() => expect(find('btnSubmitTCard')!.disabled).toBe(false));
  days()[1]!.click();
  await shows('dateName', 'Tue Mar 12');
  const before = said.length;
  find('btnSubmitTCard')!.click();
  await vi.waitFor(() => expect(said.length).toBeGreaterThan(before));
  if (isSubmitted === '1') await vi.waitFor(async () => expect(await getCalls()).toHaveLength(3));
  else await vi.waitFor(() => expect(said.at(-1)).toContain('Hours for 03/11/2024: It is locked.'));
});

/** Its time card shows that the week was submitted. `refuses` gets the call's `submitted`. */
function refusing(refuses: (submitted: unknown) => boolean) {
  let isSubmitted = false;
  return ({ submitted }: Asked) => {
    const success = !submitted || !refuses(submitted);
    isSubmitted ||= success && submitted === '1';
    const list = [{ ...MONDAY.list[0]!, is_submitted: isSubmitted }];
    return { success, message: ['It is locked.'], listTimeCards: [{ ...MONDAY, list }] };
  };
}

test('No week is submitted without refused hours unasked, from whichever day, until they are entered anew', async () => {
  let isAccepting = false;
  const server = refusing(() => !isAccepting);
  const { said } = await open({ press: () => 2, server });
  await rollBack(stay());
  await shows('dateName', 'Mon Mar 11');
  days()[1]!.click();
  await shows('dateName', 'Tue Mar 12');
  enter('tv1', '7');
  find('btnSaveTCard')!.click();
  await shows('calendarTCrd', 'Waiting to be sent');
  await untilNoneWaits();
  isAccepting = true;
  await vi.waitFor(() => expect(find('tv1')!.querySelector('input')!.value).toBe(''));

  for (const day of [1, 0]) {
    days()[day]!.click();
    find('btnSubmitTCard')!.click();
    await vi.waitFor(() => expect(currentPage()).toBe('pageQueueList'));
    expect(said.at(-1)).toContain('Hours for 03/12/2024: It is locked.');
    await transition('pageTimeCards');
    await shows('dateName');
  }
  expect(await getCalls()).toEqual([]);
  days()[1]!.click();
  await shows('dateName', 'Tue Mar 12');
  enter('tv1', '7');
  find('btnSubmitTCard')!.click();
  await shows('cardStatus', 'Submitted');
});

test('A week that is submitted without refused hours shows them no longer as reported', async () => {
  const server = refusing((submitted) => submitted === '0');
  const answers = [2, 1];
  const { said } = await open({ press: () => answers.shift()!, server });
  await rollBack(stay());
  await shows('dateName', 'Mon Mar 11');
  enter('tv1', '6');
  find('btnSaveTCard')!.click();
  await shows('calendarTCrd', 'Waiting to be sent');
  await untilNoneWaits();
  await vi.waitFor(() => expect(days()[0]!.innerHTML).toMatch(/6:00.*Refused/s));

  days()[1]!.click();
  await shows('dateName', 'Tue Mar 12');
  find('btnSubmitTCard')!.click();
  await shows('cardStatus', 'Submitted');
  expect(said.at(-1)).toContain('It is locked.');
  expect(days()[0]!.innerHTML).toMatch(/8:00.*Refused/s);
});

test('Hours that are given up unsent are gone from their day in ON-DEMAND mode, too', async () => {
  await open({ session: { ...session(), manualSyncEnabled: true } });
  synchronize();
  await rollBack(stay());
  await shows('dateName', 'Mon Mar 11');
  enter('tv1', '4');
  find('btnSaveTCard')!.click();
  await shows('calendarTCrd', 'Waiting to be sent');
  expect(hours()[0]).toBe('4:00');
  await delTransact((await getCalls())[0]!.reqId);
  await vi.waitFor(() => expect(hours()[0]).toBe('8:00'));
});

test('Hours that were saved twice are sent if one of the two is deleted', async () => {
  const sent: Asked[] = [];
  let hasNetwork = false;
  await open({
    server(asked) {
      if (asked['fsbmt']) sent.push(asked);
      const isRead = asked['subTT'] === 'GetTimeCardDataByDate';
      return isRead || hasNetwork ? { listTimeCards: [MONDAY] } : undefined;
    },
  });
  await shows('dateName', 'Mon Mar 11');
  days()[1]!.click();
  await shows('dateName', 'Tue Mar 12');
  enter('tv1', '4');
  for (const count of [1, 2]) {
    await vi.waitFor(() => expect(find('btnSaveTCard')!.ariaBusy).toBeNull());
    find('btnSaveTCard')!.click();
    await vi.waitFor(async () => expect(await getCalls()).toHaveLength(count));
  }
  await delTransact((await getCalls())[0]!.reqId);
  hasNetwork = true;
  expect(await hasCalls()).toBe(false);
  expect(sent.at(-1)).toMatchObject({ labor_date: '03/12/2024', hours_1: '4' });
});

test('On a full disk nothing of a week is submitted, and what was typed stays', async () => {
  await useSmallDisk(300_000);
  const note = 'x'.repeat(150_000);
  const { said } = await open({ press: () => 2 }, [
    { ...MONDAY, list: [{ ...MONDAY.list[0]!, note }] },
  ] as never);
  await shows('dateName', 'Mon Mar 11');
  enter('tv1', '6');
  find('btnSubmitTCard')!.click();
  await vi.waitFor(() => expect(said.at(-1)).toContain('This device has no room left'));
  expect(hours()[0]).toBe('6:00');
  expect(find('timeDetailsSection1')!.innerText).toContain('Not saved yet');
  expect(await told()).toEqual([]);
  expect(find('btnSaveTCard')!.disabled).toBe(false);
});

test.each<[string, unknown]>([
  ['answer', { listTimeCards: [MONDAY, { ...MONDAY, date: '2024-03-14' }] }],
  ['failure', 500],
  ['answer that is no time card', { data: [] }],
])(
  'A late %s takes back neither what was saved meanwhile nor what is being typed',
  async (_case, late) => {
    const database = crypto.randomUUID();
    const user = session();
    await open({ database, session: user });
    await shows('dateName', 'Mon Mar 11');

    const answer = Promise.withResolvers<unknown>();
    const server = vi.fn(({ subTT }: Asked) =>
      subTT === 'GetTimeCardDataByDate' ? answer.promise : undefined,
    );
    await open({ database, session: user, server });
    await vi.waitFor(() => expect(server).toHaveBeenCalled());
    expect(server.mock.lastCall![0]).toMatchObject({
      employee_id: '55',
      start_date: '02/01/2024',
      end_date: '04/30/2024',
    });
    enter('tv1', '4');
    find('btnSaveTCard')!.click();
    await shows('calendarTCrd', 'Waiting to be sent');
    days()[1]!.click();
    await vi.waitFor(() => isOn('Tue Mar 12'));
    enter('tv1', '3');
    answer.resolve(late);
    await vi.waitFor(() => expect(find('tCardLoading')!.hidden).toBe(true));
    expect(hours()).toEqual(['4:00', '3:00', '0:00', '0:00', '0:00']);
    isOn('Tue Mar 12');
  },
);

test('Hours that were being typed when the client was killed are where it opens again', async () => {
  const database = crypto.randomUUID();
  const user = session();
  await open({ database, session: user });
  await shows('dateName', 'Mon Mar 11');
  find('nextWeekTCrd')!.click();
  await shows('dateName', 'Mon Mar 18');
  days()[3]!.click();
  await shows('dateName', 'Thu Mar 21');
  enter('tv1', '5');
  document.dispatchEvent(new Event('visibilitychange'));
  await resetTo('pageMenu');

  await open({ database, session: user });
  await shows('dateName', 'Thu Mar 21');
  expect(hours()[3]).toBe('5:00');
});

test('The time card opens on the first day of the week, and marks today, also once that is another day', async () => {
  const marked = (sign: string) => find('weekTableTCrd')!.querySelector(`[${sign}]`)!.textContent;
  await open();
  await shows('dateName', 'Mon Mar 11');
  expect(marked('aria-pressed="true"')).toContain('Mon');
  expect(marked('aria-current="date"')).toMatch(/Wed\s*13/);
  enter('tv1', '4');
  vi.setSystemTime(new Date('2024-03-14T08:00'));
  document.dispatchEvent(new Event('visibilitychange'));
  isOn('Mon Mar 11');
  expect(marked('aria-current="date"')).toMatch(/Thu\s*14/);
});

test('Who comes back to it on another day finds today, but never what they have typed in another week', async () => {
  const comeBack = (day: string) => {
    vi.setSystemTime(new Date(`${day}T08:00`));
    document.dispatchEvent(new Event('visibilitychange'));
  };
  await open();
  await shows('dateName', 'Mon Mar 11');
  find('prevWeekTCrd')!.click();
  await shows('dateName', 'Mon Mar 4');
  comeBack('2024-03-13');
  isOn('Mon Mar 4');
  comeBack('2024-03-19');
  isOn('Tue Mar 19');

  enter('tv1', '8');
  comeBack('2024-05-04');
  isOn('Tue Mar 19');
  expect(hours()[1]).toBe('8:00');
  find('btnSaveTCard')!.click();
  await shows('calendarTCrd', 'Waiting to be sent');
  expect(await told()).toEqual([['03/19/2024', '0', '8', '0']]);
  // On a Saturday the week just past is the current one.
  comeBack('2024-05-04');
  isOn('Mon Apr 29');
});

test('Without a time card on the device there is nothing to fill in, and the user hears why', async () => {
  await open({ server: () => undefined });
  await shows('calendarTCrd', 'Not on this device yet');
  expect(find('btnSaveTCard')).toBeNull();
});

test('Where the organization has no types of time, an empty day says so', async () => {
  await open({ session: { ...session(), defaultTimeTypes: [], otherTimeTypes: [] } });
  await shows('timeDetailsSection1', 'Regular');
  expect(find('timeDetailsSection1')!.innerText).not.toContain('has no types');
  days()[1]!.click();
  await shows('timeDetailsSection1', 'This organization has no types of time.');
});

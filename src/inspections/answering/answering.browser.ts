import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { getBuildingTag } from '../../buildings/buildings.ts';
import { locationCodes } from '../../buildings/locations/location-codes.ts';
import { getPMO } from '../../core/session/session.ts';
import { commit, delKV, getKV, keysUnder, setKV } from '../../core/store/store.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { provide } from '../../device/bridge.ts';
import type { Coordinates } from '../../device/services.ts';
import { storeKeyOf } from '../../kit/drafts.ts';
import { newsLine } from '../../kit/frame.ts';
import {
  currentPage,
  goBackOne,
  registerPages,
  resetTo,
  transition,
  type OpenPage,
} from '../../kit/pages.ts';
import { registerModule } from '../../records/modules.ts';
import { myTasks } from '../../records/my-tasks.ts';
import type { WorkOrderSeed } from '../../records/new-work-order.ts';
import { queuedParameters } from '../../testing/change.ts';
import { startClient } from '../../testing/client.ts';
import { aModule } from '../../testing/module.ts';
import { enter, find, press } from '../../testing/screen.ts';
import { registerInspections } from '../register.ts';
import { inspections, sectionQuestions } from '../repository.ts';

const line = (inputId: string, section: number, more = {}) => ({
  inputId,
  answerId: `a${inputId}`,
  inputType: 'singleLineResponse',
  text: inputId,
  sectionId: section,
  section: 'Rooms',
  ...more,
});
const INSPECTION = {
  serviceRequestId: 17,
  inspectionTitle: 'Walk',
  buildingId: 40,
  status: 'Open',
  headerQuestions: [line('q_0', 0)],
  bodyQuestions: [line('q_1', 1), line('q_2', 2, { isRequired: true })],
};

/** Added to what is missing in other sections, since these tests have no network. */
const UNREAD = `\n\n${STRINGS.OTHERS_UNREAD}`;

let said: readonly string[];
/** The button that the user presses when asked. */
let pressed: number;
let seed: Partial<WorkOrderSeed> | undefined;

registerPages({
  pageMenu: async () => ({ markup: '<h1>Menu</h1>' }),
  pageWOCreate: async () => ({
    markup: '<h1>New Work Order</h1>',
    pageWOCreateLoaded({ args }: OpenPage<'pageWOCreate'>): void {
      ({ seed } = args);
    },
  }),
});
registerInspections();
registerModule(aModule('workorders'));

beforeEach(() => resetTo('pageMenu'));

/** Opens the inspection, on a phone without a network where no server is played. */
async function open(
  inspection: object = {},
  session: object = {},
  server: () => object | undefined = () => undefined,
): Promise<void> {
  pressed = 0;
  seed = undefined;
  ({ said } = await startClient({
    session: { showInspections: true, ...session },
    press: () => pressed,
    server,
  }));
  onTestFinished(async () => {
    pressed = 2;
    await resetTo('pageMenu');
  });
  const suites = [{ id: 8, name: '210', inOfficeLocations: [{ id: 81, name: 'Pantry' }] }];
  const building = { buildingId: 40, buildingName: 'Tower', defaultSuites: suites };
  await commit([
    [inspections.key('17'), JSON.stringify({ data: [{ ...INSPECTION, ...inspection }] })],
    [getBuildingTag('40'), JSON.stringify({ data: [building] })],
  ]);
  await transition('pageInspEdit', { id: '17' });
  await vi.waitFor(() => expect(find('q_0')).not.toBeNull());
}

const heading = (section: number) =>
  document.querySelector<HTMLElement>(`#liInspQuestionsSection_${section} summary`)!;
async function tapHeading(section: number): Promise<void> {
  heading(section).click();
  await vi.waitFor(() => expect(heading(section).hasAttribute('aria-busy')).toBe(false));
}
async function openSection(section: number, question: string): Promise<void> {
  await tapHeading(section);
  await vi.waitFor(() => expect(find(question)).not.toBeNull());
}

test('Before another section opens, answers are saved or given up, or the user stays with them', async () => {
  await open();
  await openSection(1, 'q_1');
  enter('q_1', 'Dust');
  await tapHeading(2);
  expect(said).toEqual(["Save your work in 'Rooms'?"]);
  expect([find('q_1')!.value, find('q_2')]).toEqual(['Dust', null]);

  pressed = 1;
  await openSection(2, 'q_2');
  await openSection(1, 'q_1');
  expect(find('q_1')!.value).toBe('');

  enter('q_1', 'Mold');
  pressed = 2;
  await openSection(2, 'q_2');
  expect(await queuedParameters()).toMatchObject([{ q_1: ['Mold'], fsbmt: 'submitAnswers' }]);
  expect(heading(1).textContent).toContain('1 of 1');
});

test('Who goes on while their answers are being saved is neither asked for them again nor told that they are missing', async () => {
  await open();
  await openSection(2, 'q_2');
  enter('q_2', 'Dry');
  find('saveInspSection_2')!.click();
  await tapHeading(1);
  await openSection(2, 'q_2');
  enter('q_2', 'Damp');
  find('saveInspSection_2')!.click();
  find('btnInspSaveCommentAndComplete')!.click();
  await vi.waitFor(() => expect(currentPage()).toBe('pageMenu'));
  expect(said).toEqual([]);
  expect(await queuedParameters()).toMatchObject([
    { fsbmt: 'submitAnswers', q_2: ['Dry'] },
    { fsbmt: 'submitAnswers', q_2: ['Damp'] },
    { fsbmt: 'submitAnswersComplete' },
  ]);
});

test('An answer that was saved in another window leaves this one, and is not sent over a newer one', async () => {
  await open();
  await openSection(1, 'q_1');
  enter('q_1', 'Dust');
  const key = storeKeyOf('insp_17_answers_1');
  await vi.waitFor(async () => expect(await getKV(key)).toContain('Dust'));
  await delKV(key);
  const otherWindow = new BroadcastChannel('store');
  otherWindow.postMessage([key]);
  await vi.waitFor(() => expect(find('q_1')).toHaveProperty('value', ''));
  otherWindow.close();
});

test('Back asks about answers that are not saved, and whoever goes on gives them up', async () => {
  await open();
  enter('q_0', 'Fog');
  pressed = 1;
  await goBackOne();
  expect(said).toEqual(['You will lose all unsaved changes. Would you like to proceed?']);
  expect([currentPage(), find('q_0')!.value]).toEqual(['pageInspEdit', 'Fog']);

  // An answer that equals the record's is no change.
  enter('q_0', '');
  await goBackOne();
  expect([currentPage(), said.length]).toEqual(['pageMenu', 1]);

  await transition('pageInspEdit', { id: '17' });
  await vi.waitFor(() => expect(find('q_0')).not.toBeNull());
  enter('q_0', 'Fog');
  pressed = 2;
  await goBackOne();
  await transition('pageInspEdit', { id: '17' });
  await vi.waitFor(() => expect(find('q_0')?.value).toBe(''));
});

test('Whoever comes back to an inspection that is still open below finds their answers there, unasked', async () => {
  await open();
  enter('q_0', 'Fog');
  await transition('pageMenu');
  await transition('pageInspEdit', { id: '17' });
  await vi.waitFor(() => expect(find('q_0')?.value).toBe('Fog'));
  await goBackOne();
  await goBackOne();
  expect([currentPage(), find('q_0')!.value, said]).toEqual(['pageInspEdit', 'Fog', []]);
});

test('What another window has saved or given up is saved once more only if the user wants that', async () => {
  await open();
  enter('q_0', 'Fog');
  const kept = await vi.waitFor(async () => {
    const [[key] = []] = await keysUnder(['draft_']);
    return key ?? expect.fail('Not kept yet');
  });
  await delKV(kept);
  pressed = 1;
  await press('btnSaveHeaderQuestions');
  await vi.waitFor(() => expect(said).toEqual([STRINGS.SAVE_ONCE_MORE]));
  expect([await queuedParameters(), find('q_0')!.value]).toEqual([[], 'Fog']);

  pressed = 2;
  await press('btnSaveHeaderQuestions');
  await vi.waitFor(async () => expect(await queuedParameters()).toMatchObject([{ q_0: ['Fog'] }]));
});

test('What was typed can still be read when somebody else has completed the inspection', async () => {
  await open();
  await openSection(1, 'q_1');
  enter('q_1', 'Dust');
  const at = '2027-01-01 20:35:27';
  const ended = { ...INSPECTION, status: 'Completed', dateOfInspection: at };
  await commit([[inspections.key('17'), JSON.stringify({ data: [ended] })]]);
  await vi.waitFor(() => expect(find('btnInspSaveCommentAndComplete')).toBeNull());
  expect([find('q_1')!.value, find('q_1')!.matches(':disabled')]).toEqual(['Dust', true]);
  expect(document.body.textContent).toContain('This inspection is completed already.');
  await tapHeading(2);
  await vi.waitFor(() => expect(find('q_1')).toBeNull());
  expect(said).toEqual([]);
  expect(find('q_0')).toBeNull();
  expect(find('inspDetailsList')!.textContent).toContain('01/01/2027');
});

test('What was typed can still be read when the office takes its section out, and is not lost without a word', async () => {
  await open();
  await openSection(1, 'q_1');
  enter('q_1', 'Dust');
  const left = { ...INSPECTION, bodyQuestions: [line('q_2', 2)] };
  await commit([[inspections.key('17'), JSON.stringify({ data: [left] })]]);
  const list = find('inspQuestionsList')!;
  await vi.waitFor(() => expect(list.textContent).toContain(STRINGS.SECTION_GONE));
  expect([find('q_1')!.value, find('q_1')!.matches(':disabled')]).toEqual(['Dust', true]);
  expect(find('saveInspSection_1')).toBeNull();
  await goBackOne();
  expect(said).toEqual(['You will lose all unsaved changes. Would you like to proceed?']);
  await openSection(2, 'q_2');
  expect(find('q_1')).toBeNull();
});

test('The completion takes along what was typed anywhere, and the inspection has it at once', async () => {
  await open();
  const { id } = getPMO();
  const task = { serviceRequestId: 17, objectType: 'Inspection' };
  await setKV(`myTasks${id}`, JSON.stringify({ data: [task] }));
  enter('q_0', 'Fog');
  await press('btnInspSaveCommentAndComplete');
  expect(said).toEqual([`Please answer all required questions${UNREAD}`]);
  await vi.waitFor(() => expect(find('q_2')).not.toBeNull());
  enter('q_2', 'Dust');
  await press('btnInspSaveCommentAndComplete');
  await vi.waitFor(() => expect(currentPage()).toBe('pageMenu'));
  expect(await queuedParameters()).toMatchObject([
    { q_0: ['Fog'], q_2: ['Dust'], fsbmt: 'submitAnswers' },
    { q_0: ['Fog'], q_2: ['Dust'], fsbmt: 'submitAnswersComplete' },
  ]);
  expect(await inspections.read('17')).toMatchObject({
    status: 'Pending Completion',
    headerQuestions: [{ value: 'Fog' }],
    bodyQuestions: [{ value: '' }, { value: 'Dust' }],
  });
  expect(await myTasks.read()).toEqual([]);
});

test('What a colleague has answered since the inspection was opened holds up no completion', async () => {
  let sent = { ...INSPECTION, fcode: 1 };
  await open({}, {}, () => ({ data: [sent] }));
  await vi.waitFor(async () => expect(await inspections.read('17')).toMatchObject({ fcode: '1' }));
  const bodyQuestions = [line('q_2', 2, { isRequired: true, value: 'Dry' })];
  sent = { ...sent, fcode: 2, bodyQuestions };
  find('btnInspSaveCommentAndComplete')!.click();
  await vi.waitFor(() => expect(currentPage()).toBe('pageMenu'));
  expect(said).toEqual([]);
});

test.each<[string, () => unknown]>([
  [
    'turns to another page and comes back',
    () => goBackOne().then(() => transition('pageInspEdit', { id: '17' })),
  ],
  ['goes on answering', () => enter('q_0', 'Fog in the lo')],
])(
  'Who %s while the server is asked for answers of colleagues doesn’t complete the inspection, and hears of it',
  async (_, goOn) => {
    let isAsked = false;
    const answer = Promise.withResolvers<object>();
    await open({}, {}, () => {
      isAsked = true;
      return answer.promise;
    });
    await vi.waitFor(() => expect(isAsked).toBe(true));
    isAsked = false;
    find('btnInspSaveCommentAndComplete')!.click();
    await vi.waitFor(() => expect(isAsked).toBe(true));
    await goOn();
    await vi.waitFor(() => expect(newsLine.textContent).toContain('Not completed: Walk'));
    // A colleague has answered all.
    const bodyQuestions = [line('q_2', 2, { isRequired: true, value: 'Dry' })];
    answer.resolve({ data: [{ ...INSPECTION, fcode: 2, bodyQuestions }] });
    await vi.waitFor(async () =>
      expect(await inspections.read('17')).toMatchObject({ fcode: '2', status: 'Open' }),
    );
    expect([said, await queuedParameters()]).toEqual([[], []]);
  },
);

test('What is missing on screen is said at once, however slow the server is', async () => {
  await open({}, {}, () => new Promise(() => {}));
  await openSection(2, 'q_2');
  await press('btnInspSaveCommentAndComplete');
  expect(said).toEqual(['Please answer all required questions']);
  expect(document.activeElement).toBe(find('q_2'));
});

test('What another window has completed a moment ago is not completed again', async () => {
  await open({ bodyQuestions: [] });
  const ended = { ...INSPECTION, status: 'Pending Completion' };
  await commit([[inspections.key('17'), JSON.stringify({ data: [ended] })]]);
  find('btnInspSaveCommentAndComplete')!.click();
  await vi.waitFor(() => expect(said).toEqual(['This inspection is pending completion already.']));
  expect(await queuedParameters()).toEqual([]);
});

test('Completing leads to what is missing, whatever is closed around it', async () => {
  const onFloor = { parentSectionId: 3, parentSection: 'Floor 3' };
  await open({
    bodyQuestions: [line('q_1', 1, onFloor), line('q_2', 2, { ...onFloor, isRequired: true })],
  });
  const floor = find('liInspParentQuestionsSection_3')!;
  expect(floor.querySelector('summary')!.textContent).toContain('1 of 2');
  floor.querySelector('summary')!.click();
  await vi.waitFor(() => expect(floor.hasAttribute('open')).toBe(false));
  await press('btnInspSaveCommentAndComplete');
  await vi.waitFor(() => expect(document.activeElement).toBe(find('q_2')));
});

const SUITE = { parentSection: '2', section: '210', sectionId: 8, suiteId: 8 };
const CHOICES = [
  { id: 1, title: 'Pass' },
  {
    id: 2,
    title: 'Fail',
    hasPrompt: true,
    promptId: 'p_2',
    promptValue: 'Bent',
    promptText: 'Why?',
  },
];
const list = (inputId: string, asksForWork: boolean) => ({
  ...line(inputId, 8, SUITE),
  inputType: 'singleAnswerDropdown',
  text: `<b>${inputId}</b>`,
  options: CHOICES.map((choice) => ({ ...choice, promptWoCreate: asksForWork && choice.id === 2 })),
});

async function openSuite(session: object = {}, others: readonly object[] = []): Promise<void> {
  const sections = [{ sectionId: 8, section: '210', parentSection: '2' }, ...others];
  await open({ isDynamicInspection: true, bodyQuestions: [], sections }, session);
  const questions = { sectionQuestions: [list('q_1', false), list('q_2', true)] };
  await commit([[sectionQuestions.key('17', '8'), JSON.stringify(questions)]]);
  await transition('pageSectionEdit', { id: '17', sectionId: '8' });
  await vi.waitFor(() => expect(find('q_2')).not.toBeNull());
}

test('Pass All shows Pass in the place of what was typed', async () => {
  const options = [
    { id: 1, title: 'Pass' },
    { id: 2, title: 'Fail' },
  ];
  const machine = line('q_1', 1, { inputType: 'singleAnswerRadio', options });
  await open({ isEquipmentInspection: true, bodyQuestions: [machine, line('q_2', 1)] });
  await openSection(1, 'q_2');
  // Later changes don't draw the screen once more to show that the inspection is unsent.
  enter('q_2', 'Dry');
  await press('saveInspSection_1');
  await openSection(1, 'q_2');
  const [passed, failed] = document.querySelectorAll<HTMLInputElement>(
    '#liInspQuestionsSection_1 input[type=radio]',
  );
  failed!.click();
  pressed = 2;
  await press('btnInspSavePassAll');
  expect([passed!.checked, failed!.checked]).toEqual([true, false]);
});

test('An answer leads to a work order when its own choice asks for one, with all that is known', async () => {
  await openSuite();
  enter('q_1', '2');
  expect(currentPage()).toBe('pageSectionEdit');
  enter('q_2', '2');
  await vi.waitFor(() => expect(currentPage()).toBe('pageWOCreate'));
  expect(seed).toMatchObject({
    opener: { module: 'inspections', id: '17 q_2' },
    buildingId: '40',
    isForMe: false,
    answer: { id: 'aq_2', type: 'Q' },
    suite: { id: '8', name: '2,210', inOfficeLocations: [{ name: 'Pantry' }] },
    location: 'Pantry',
    details: [
      'Created for Inspection 17',
      'Question: q_2',
      'Floor: 2',
      'Suite: 210',
      'Response(s): Fail',
      'Optional Response(s):',
      'Why?: Bent',
      '',
    ].join('\n'),
  });
});

test('A vendor who may create no work orders is led to none', async () => {
  await openSuite({ vendorEmployee: true });
  enter('q_2', '2');
  await press('saveInspSection_8');
  expect([currentPage(), find('newWOInspSection_q_2')]).toEqual(['pageSectionEdit', null]);
  expect(await queuedParameters()).toMatchObject([{ q_2: ['2'], p_2: 'Bent' }]);
});

test('What was left in a suite and saved there later holds up no completion, and stays out of the others', async () => {
  const other = { ...SUITE, section: '220', sectionId: 9, suiteId: 9 };
  await openSuite({}, [{ sectionId: 9, section: '220', parentSection: '2' }]);
  const copy = (inputId: string, more: object) => ({
    ...line(inputId, 8, more),
    externalKey: 'SSS0.5SSS',
  });
  await commit(
    [copy('q_8', SUITE), copy('q_9', other)].map((question) => [
      sectionQuestions.key('17', String(question.sectionId)),
      JSON.stringify({ sectionQuestions: [question] }),
    ]),
  );
  await vi.waitFor(() => expect(find('q_8')).not.toBeNull());
  enter('q_8', 'Dust');
  // Tapping a tab leaves the page without a question.
  await resetTo('pageMenu');
  await transition('pageInspEdit', { id: '17' });
  await vi.waitFor(() => expect(find('btnStartStopInsp')).not.toBeNull());
  await transition('pageSectionEdit', { id: '17', sectionId: '8' });
  await vi.waitFor(() => expect(find('q_8')?.value).toBe('Dust'));
  await press('saveInspSection_8');
  enter('q_8', 'Mold');
  pressed = 2;
  await press('nextInspSection');
  await vi.waitFor(() => expect(find('q_9')?.value).toBe(''));
  await press('btnInspSectionSaveCommentAndComplete');
  expect(said).toEqual(["Save your work in '2 / 210'?"]);
  const [dust, mold, end] = await queuedParameters();
  expect([dust, mold]).toMatchObject([{ q_8: ['Dust'] }, { q_8: ['Mold'] }]);
  expect(end).toMatchObject({ fsbmt: 'submitAnswersComplete' });
  expect(end).not.toHaveProperty('q_9');
});

test('Between two suites nothing can be answered: it would count for the one that was left', async () => {
  await openSuite({}, [{ sectionId: 9, section: '220', parentSection: '2' }]);
  const isLocked = () => find('inspSectionQuestionsList')!.inert;
  enter('q_1', '1');
  for (const [answer, title] of [
    [0, '210'],
    [2, '220'],
  ] as const) {
    pressed = answer;
    find('nextInspSection')!.click();
    expect(isLocked()).toBe(true);
    await vi.waitFor(() => expect(isLocked()).toBe(false));
    expect(find('sectionTypeTitle')!.textContent).toContain(title);
  }
});

test('A suite whose questions have not come can’t be completed over what was typed there', async () => {
  await openSuite({}, [
    { sectionId: 9, sectionComplete: true, savedQuestions: 5, allQuestions: 5 },
  ]);
  await commit([
    [sectionQuestions.key('17', '9'), JSON.stringify({ sectionQuestions: [] })],
    [storeKeyOf('insp_17_answers_9'), JSON.stringify({ q_9: ['Dust'] })],
  ]);
  await press('btnInspSectionSaveCommentAndComplete');
  expect(said).toEqual([STRINGS.SECTION_NOT_LOADED + UNREAD]);
  expect(await queuedParameters()).toEqual([]);
  expect(await getKV(storeKeyOf('insp_17_answers_9'))).toContain('Dust');
});

test('Of a suite that the phone lacks, the inspection says whether it holds up the completion', async () => {
  await openSuite({}, [{ sectionId: 9, section: '220', parentSection: '2' }]);
  await press('btnInspSectionSaveCommentAndComplete');
  expect(said).toEqual([`${STRINGS.OTHERS_OPEN}\n2 / 220${UNREAD}`]);
  expect(find('sectionTypeTitle')!.textContent).toContain('210');

  await resetTo('pageMenu');
  await openSuite({}, [{ sectionId: 9, sectionComplete: 'true' }]);
  await press('btnInspSectionSaveCommentAndComplete');
  await vi.waitFor(async () =>
    expect(await queuedParameters()).toMatchObject([{ fsbmt: 'submitAnswersComplete' }]),
  );
});

test.each([
  ['2', false, true, false, 'its questions are as new as the record'],
  ['1', false, true, true, 'a colleague has answered it since'],
  ['1', true, false, false, 'a colleague has taken an answer back since'],
  ['', true, false, true, 'it was answered here'],
])(
  'Of a suite with change code "%s", answered: %s, complete by the record: %s, the end is %s: %s',
  async (code, isAnswered, sectionComplete, isEnd) => {
    await openSuite({}, [
      { sectionId: 9, section: '220', fcode: 2, allQuestions: 1, sectionComplete },
    ]);
    const question = line('q_9', 9, { isRequired: true, value: isAnswered ? 'Dry' : '' });
    const questions = JSON.stringify({ sectionQuestions: [question] });
    await commit([[sectionQuestions.key('17', '9'), questions, code]]);
    await press('btnInspSectionSaveCommentAndComplete');
    expect(said).toEqual(isEnd ? [] : [`${STRINGS.OTHERS_OPEN}\n220${UNREAD}`]);
    expect(await queuedParameters()).toHaveLength(isEnd ? 1 : 0);
  },
);

test('What is typed to the same choice in several suites stays apart, whatever keys they have in common', async () => {
  const suites = [7, 8, 9].map((sectionId) => ({ sectionId, section: `21${sectionId}` }));
  await open({ isDynamicInspection: true, bodyQuestions: [], sections: suites });
  const copyIn = (section: number) => ({
    ...list(`q_${section}`, false),
    externalKey: 'SSS0.5SSS',
    options: CHOICES.map((choice) => ({
      ...choice,
      ...(choice.hasPrompt && { promptId: `p_${section}`, promptValue: '' }),
      externalKey: `SSS${choice.id}SSS`,
      promptExternalKey: 'SSS0.7SSS',
    })),
  });
  await commit(
    suites.map(({ sectionId }) => [
      sectionQuestions.key('17', String(sectionId)),
      JSON.stringify({ sectionQuestions: [copyIn(sectionId)] }),
    ]),
  );
  for (const [section, why] of [
    [7, 'Bent'],
    [8, 'Torn'],
    [9, 'Wet'],
  ] as const) {
    await transition('pageSectionEdit', { id: '17', sectionId: String(section) });
    await vi.waitFor(() => expect(find(`q_${section}`)).not.toBeNull());
    enter(`q_${section}`, '2');
    await vi.waitFor(() => expect(find(`p_${section}`)).not.toBeNull());
    enter(`p_${section}`, why);
    if (section < 9) await resetTo('pageMenu');
  }
  await press('btnInspSectionSaveCommentAndComplete');
  expect(await queuedParameters()).toMatchObject([
    { fsbmt: 'submitAnswers', p_7: 'Bent', p_8: 'Torn' },
    { fsbmt: 'submitAnswersComplete', p_9: 'Wet' },
  ]);
});

test('Of a suite that the office takes out while it is open, what was typed can be read, and the way leads to the others', async () => {
  await openSuite({}, [{ sectionId: 9, section: '220', parentSection: '2' }]);
  enter('q_1', '2');
  const inspection = (await inspections.read('17'))!;
  const left = { ...inspection, sections: inspection.sections.slice(1) };
  await commit([[inspections.key('17'), JSON.stringify({ data: [left] })]]);
  const actions = find('inspSectionActions')!;
  await vi.waitFor(() => expect(actions.textContent).toContain(STRINGS.SECTION_GONE));
  expect(find('sectionTypeTitle')!.textContent).toContain('210');
  expect([find('q_1')!.value, find('q_1')!.matches(':disabled')]).toEqual(['2', true]);
  expect(find('saveInspSection_8')).toBeNull();
  find('otherInspSection')!.click();
  await vi.waitFor(() => expect(currentPage()).toBe('pageInspEdit'));
  expect(said).toEqual([]);
});

test('A scanned place answers the question that it was scanned for, even if another section is open by then', async () => {
  const asked = [1, 2].map((one) => line(`q_${one}`, one, { inputType: 'scanResponse' }));
  await open({ bodyQuestions: asked }, { hasGeolocationAgreement: true });
  const code = Promise.withResolvers<string>();
  provide({ scanner: { scan: () => code.promise } });
  await setKV(locationCodes.key, JSON.stringify({ qrData: [{ qrCode: 'TOWER', buildingId: 40 }] }));
  await openSection(1, 'scanQr_q_1');
  find('scanQr_q_1')!.click();
  await openSection(2, 'scanQr_q_2');
  code.resolve('TOWER');
  await press('btnInspSaveCommentAndComplete');
  await vi.waitFor(() => expect(currentPage()).toBe('pageMenu'));
  const [answered] = await queuedParameters();
  expect(answered).toMatchObject({ q_1: ['Tower'] });
  expect(answered).not.toHaveProperty('q_2');
});

test('A scanned place says where the user stands if they agree, which each inspection asks once', async () => {
  const asked = [1, 2].map((one) => line(`q_${one}`, 1, { inputType: 'scanResponse' }));
  await open({ bodyQuestions: asked });
  const located = Promise.withResolvers<(now: Coordinates) => void>();
  provide({
    scanner: { scan: async () => 'TOWER' },
    location: { follow: (tell) => located.resolve(tell) },
  });
  const other = { ...INSPECTION, serviceRequestId: 18, bodyQuestions: asked };
  await commit([
    [locationCodes.key, JSON.stringify({ qrData: [{ qrCode: 'TOWER', buildingId: 40 }] })],
    [inspections.key('18'), JSON.stringify({ data: [other] })],
  ]);
  async function scan(question: string, reply?: 'agree' | 'disagree'): Promise<void> {
    const scanning = press(`scanQr_${question}`);
    if (reply) {
      const button = `btn-${reply}-geolocation-agreement`;
      await vi.waitFor(() => expect(find(button)).not.toBeNull());
      find(button)!.click();
    }
    await scanning;
    await vi.waitFor(() => expect(find(question)?.textContent).toBe('Tower'));
  }
  await openSection(1, 'scanQr_q_1');
  await scan('q_1', 'disagree');
  await scan('q_2');
  await press('saveInspSection_1');
  const [first] = await queuedParameters();
  expect(first).toMatchObject({ q_1: ['Tower'], q_2: ['Tower'] });
  expect(first).not.toHaveProperty('Q_latitude1');

  await resetTo('pageMenu');
  await transition('pageInspEdit', { id: '18' });
  await vi.waitFor(() => expect(find('q_0')).not.toBeNull());
  await openSection(1, 'scanQr_q_1');
  await scan('q_1', 'agree');
  (await located.promise)({ latitude: 45.5, longitude: -122.6 });
  await scan('q_2');
  await press('saveInspSection_1');
  expect((await queuedParameters()).at(-1)).toMatchObject({
    q_1: ['Tower'],
    Q_latitude1: '45.5',
    Q_longitude2: '-122.6',
  });
});

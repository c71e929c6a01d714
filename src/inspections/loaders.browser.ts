import { beforeEach, expect, test, vi } from 'vitest';
import { hasCalls, onQueue } from '../core/queue/queue.ts';
import { registerRebaser } from '../core/queue/sending/rebase.ts';
import { create, save } from '../records/save.ts';
import { startRun } from '../sync/engine/run.ts';
import { aChange } from '../testing/change.ts';
import { startClient, type Asked } from '../testing/client.ts';
import { rebaser } from './answering/rebaser.ts';
import { withArriving } from './arriving.ts';
import {
  findInspection,
  loadInspections,
  renewAllInspections,
  renewSection,
  updateSingleInspection,
} from './loaders.ts';
import { decodeInspection } from './inspection.ts';
import { allInspections, inspections, myInspections, sectionQuestions } from './repository.ts';

registerRebaser('insp', async () => rebaser);

interface Sent {
  readonly serviceRequestId: number;
  fcode: number;
  readonly isMine: boolean;
  readonly externalMapping?: string;
  /** Change codes by the section's id. */
  sections?: Record<string, number>;
}

const ME = 70;

let sent: Sent[];
/** What the server fails to send: "3", or "2 b" for a section. */
let broken: Set<string>;
/** The server answers requests for what is `late` only after this: sections, and inspection 5. */
let held: Promise<void> | undefined;
let late: RegExp;
let asked: string[];
let areSectionsListed: boolean;
/** Sent instead of a section's questions. */
let instead: { readonly questions?: unknown } | undefined;

beforeEach(async () => {
  sent = [
    { serviceRequestId: 1, fcode: 1, isMine: true },
    { serviceRequestId: 2, fcode: 1, isMine: true, sections: { a: 1, b: 1 } },
    { serviceRequestId: 3, fcode: 1, isMine: true },
    { serviceRequestId: 4, fcode: 1, isMine: false, sections: { a: 1 } },
  ];
  broken = new Set();
  held = undefined;
  late = /^(5|.+ .+)$/;
  asked = [];
  areSectionsListed = true;
  instead = undefined;
  await startClient({
    session: { partyId: ME, showInspections: true, intervalAutoSync: 0 },
    server: answer,
  });
});

async function answer(call: Asked): Promise<object | undefined> {
  const { subTT, sr = numberOf(call), qsid, iv, utoken } = call;
  if (subTT === 'NewIns') return {};
  if (utoken) return undefined;
  // The client checks whether its session is alive.
  if (subTT === 'WOList') return { data: [] };
  const name = [sr, qsid].filter(Boolean).join(' ');
  if (name) asked.push(name);
  if (late.test(name)) await held;
  if (broken.has(name)) return { success: false };
  if (qsid) {
    const documents = [{ link: `${name}.jpg` }];
    if (instead) return { sectionQuestions: instead.questions };
    return { sectionQuestions: [{ inputId: 'q_1' }, { inputId: 'q_2', documents }] };
  }
  const data = sent
    .filter((one) => (sr ? one.serviceRequestId === Number(sr) : one.isMine || iv !== 'mi'))
    .map(({ sections, isMine, ...one }) => ({
      ...one,
      assignedTo: isMine ? ME : 71,
      isDynamicInspection: String(sections !== undefined),
      ...((sr || areSectionsListed) && {
        sections: Object.entries(sections ?? {}).map(([sectionId, fcode]) => ({
          sectionId,
          fcode,
          allQuestions: 2,
        })),
      }),
      bodyQuestions: instead ? instead.questions : [{ inputId: 'q_3' }],
      documents: [{ link: `${one.serviceRequestId}.jpg` }],
    }));
  return { hashcode: JSON.stringify(data), timestamp: 1700, data };
}

/** The server's id of an inspection that is asked for by its placeholder. */
function numberOf({ extMappingJSON = '[]' }: Asked): string | undefined {
  const [made] = JSON.parse(extMappingJSON) as readonly { readonly externalMapping: string }[];
  const one = sent.find(({ externalMapping }) => made && made.externalMapping === externalMapping);
  return one && String(one.serviceRequestId);
}

const load = () => startRun('record', loadInspections);

test('only what has changed is read again, by section', async () => {
  await load();
  expect(asked.toSorted()).toEqual(['1', '2', '2 a', '2 b', '3']);
  asked = [];
  sent[1]!.fcode = 2;
  sent[1]!.sections!['b'] = 2;
  await load();
  expect(asked.toSorted()).toEqual(['2', '2 b']);
  const files: unknown[] = [];
  for await (const some of inspections.files([myInspections])) files.push(...some!);
  expect(files).toHaveLength(5);
});

test('whoever opens a section gets it first, and right behind it all others that colleagues have changed', async () => {
  await load();
  asked = [];
  sent[1]!.sections = { a: 2, b: 2, c: 1 };
  await renewSection('2', 'b', new AbortController().signal);
  expect(asked.slice(0, 2)).toEqual(['2', '2 b']);
  await renewSection('2', 'a', new AbortController().signal);
  await vi.waitFor(async () => expect(await sectionQuestions.read('2', 'c')).toBeDefined());
  expect(asked.filter((one) => one === '2 c')).toHaveLength(1);
});

test('sections that have come without their record are no older than it', async () => {
  await load();
  sent[1]!.fcode = 2;
  sent[1]!.sections!['b'] = 2;
  broken = new Set(['2']);
  await load();
  expect((await inspections.read('2'))!.sections).toMatchObject([{ fcode: '1' }, { fcode: '2' }]);
});

test('sections come along although the list says nothing of them', async () => {
  areSectionsListed = false;
  await load();
  expect(await sectionQuestions.read('2', 'b')).toBeDefined();
});

test('what can’t be had is passed over, and asked for again', async () => {
  broken = new Set(['1', '2 b']);
  await load();
  expect(await myInspections.ids()).toEqual(['1', '2', '3']);
  expect(await inspections.read('1')).toBeUndefined();
  expect(await inspections.read('2')).toBeDefined();
  expect(await inspections.read('3')).toBeDefined();
  broken.clear();
  asked = [];
  await load();
  expect(asked.toSorted()).toEqual(['1', '2', '2 b']);
  expect(await sectionQuestions.read('2', 'b')).toBeDefined();
});

test.each([[[]], [null], [undefined]])(
  'with %j in the place of questions, they are asked for again',
  async (questions) => {
    await load();
    sent[0]!.fcode = 2;
    sent[1]!.fcode = 2;
    sent[1]!.sections!['a'] = 2;
    instead = { questions };
    await load();
    const { bodyQuestions } = (await inspections.read('1'))!;
    const section = await sectionQuestions.read('2', 'a');
    expect([bodyQuestions.length, section!.sectionQuestions.length]).toEqual([1, 2]);
    instead = undefined;
    asked = [];
    await load();
    expect(asked).toEqual(expect.arrayContaining(['1', '2 a']));
  },
);

test('an inspection stays for as long as a list names it, and takes its sections along', async () => {
  await load();
  await renewAllInspections();
  sent = sent.map((one) => ({ ...one, isMine: one.isMine && one.serviceRequestId !== 2 }));
  await load();
  expect(await myInspections.ids()).toEqual(['1', '3']);
  expect(await sectionQuestions.read('2', 'a')).toBeDefined();
  sent = sent.filter(({ serviceRequestId }) => serviceRequestId !== 2);
  await renewAllInspections();
  expect(await allInspections.ids()).toEqual(['1', '3', '4']);
  expect(await inspections.read('2')).toBeUndefined();
  expect(await sectionQuestions.read('2', 'a')).toBeUndefined();
});

test('new ones are seen while they arrive, and an answer given meanwhile stays', async () => {
  await load();
  sent[1]!.sections!['a'] = 2;
  sent[1]!.fcode = 2;
  sent.push({ serviceRequestId: 5, fcode: 1, isMine: true, sections: { a: 1, b: 1 } });
  let arrive!: () => void;
  held = new Promise((resolve) => (arrive = resolve));
  const loading = load();
  await vi.waitFor(() => expect(asked).toContain('5 a'));
  expect(withArriving([], myInspections.keys)).toMatchObject([
    { serviceRequestId: '5', sections: 2 },
  ]);
  await save(
    inspections,
    (await inspections.read('2'))!,
    aChange(),
    sectionQuestions.change('2', 'a', (section) => ({ ...section, isAnswered: true })),
  );
  arrive();
  await loading;
  expect(withArriving([], myInspections.keys)).toEqual([]);
  expect(await sectionQuestions.read('2', 'a')).toMatchObject({ isAnswered: true });
  expect(await sectionQuestions.read('5', 'b')).toBeDefined();
});

test('an inspection that passes from a colleague to the user is listed once while it arrives', async () => {
  await load();
  await renewAllInspections();
  sent[3] = { ...sent[3]!, isMine: true, fcode: 2 };
  sent.push({ serviceRequestId: 5, fcode: 1, isMine: true });
  let arrive!: () => void;
  held = new Promise((resolve) => (arrive = resolve));
  const loading = load();
  await vi.waitFor(async () => expect(await myInspections.ids()).toContain('4'));
  const shown = withArriving((await myInspections.read())!, myInspections.keys);
  expect(shown.map((row) => row.serviceRequestId).toSorted()).toEqual(['1', '2', '3', '4', '5']);
  arrive();
  await loading;
});

test('an inspection that no list names is read by itself, with its sections', async () => {
  expect(await findInspection('4', new AbortController().signal)).toBe('4');
  expect(await sectionQuestions.read('4', 'a')).toBeDefined();
  asked = [];
  await updateSingleInspection('4');
  expect(asked).toEqual(['4']);
});

/** Makes one here, which gets the number 9 with these sections. */
async function make(isMine: boolean, sections?: Record<string, number>): Promise<string> {
  const placeholder = 'VANTROIDENTISID0.1VANTROIDENTISID';
  const made = decodeInspection({
    serviceRequestId: placeholder,
    externalMapping: placeholder,
    buildingId: 40,
    assignedTo: isMine ? ME : 71,
    isDynamicInspection: sections !== undefined,
  });
  await create(inspections, made, aChange({ subTT: 'NewIns' }));
  sent.push({
    serviceRequestId: 9,
    fcode: 1,
    isMine,
    externalMapping: placeholder,
    ...(sections && { sections }),
  });
  return placeholder;
}

test('each section of a new one is read once, although its list asks for it at the same time', async () => {
  await load();
  await renewSection('2', 'a', new AbortController().signal);
  asked = [];
  await make(true, { a: 1, b: 1 });
  await hasCalls();
  await load();
  expect(asked.toSorted()).toEqual(['9', '9 a', '9 b']);
  expect(await myInspections.ids()).toContain('9');
});

test('a new one for a colleague stays away until the user looks at theirs', async () => {
  await load();
  asked = [];
  await make(false, { a: 1 });
  await hasCalls();
  await load();
  expect(asked).toEqual([]);
  await renewAllInspections();
  expect(asked.toSorted()).toEqual(['4', '4 a', '9', '9 a']);
});

test('whoever has a new one open reads it under its number together with the phone itself', async () => {
  await load();
  asked = [];
  const placeholder = await make(true);
  const visit = new AbortController();
  const read = new Promise((resolve) => {
    onQueue(({ type }) => {
      if (type === 'drained') resolve(updateSingleInspection(placeholder, visit.signal));
    }, visit.signal);
  });
  await hasCalls();
  expect(await read).toMatchObject({ serviceRequestId: '9' });
  visit.abort();
  expect(asked).toEqual(['9']);
});

test('of all inspections, each can be opened as soon as it is here with its sections', async () => {
  await load();
  sent.push({ serviceRequestId: 5, fcode: 1, isMine: false });
  let arrive!: () => void;
  held = new Promise((resolve) => (arrive = resolve));
  late = /^5$/;
  const loading = renewAllInspections();
  const waiting = () =>
    withArriving([], allInspections.keys).flatMap((row) =>
      'arrived' in row ? row.serviceRequestId : [],
    );
  await vi.waitFor(() => expect(waiting()).toEqual(['5']));
  expect(withArriving([], allInspections.keys)).toHaveLength(5);
  expect(await sectionQuestions.read('4', 'a')).toBeDefined();

  // One that the user completes is no longer shown.
  await save(inspections, (await inspections.read('4'))!, {
    parameters: { fsbmt: 'submitAnswersComplete' },
    touches: 'closing',
    change: (inspection) => ({ ...inspection, status: 'Pending Completion' }),
  });
  await vi.waitFor(() => expect(withArriving([], allInspections.keys)).toHaveLength(4));
  arrive();
  await loading;
  expect(await allInspections.ids()).toEqual(['1', '2', '3', '5']);
});

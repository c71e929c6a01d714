import { beforeEach, expect, test } from 'vitest';
import { commit, storedUnder } from '../core/store/store.ts';
import { save } from '../records/save.ts';
import { aChange } from '../testing/change.ts';
import { startClient } from '../testing/client.ts';
import { decodeInspection, type Inspection } from './inspection.ts';
import { inspections, myInspections, sectionQuestions } from './repository.ts';

const ME = 70;
const [PHOTO, OTHER] = [{ link: 'photo.jpg' }, { link: 'other.jpg' }];
const dynamic = decodeInspection({
  serviceRequestId: 17,
  fcode: 5,
  assignedTo: ME,
  isDynamicInspection: 'true',
  sections: [{ sectionId: 3, section: 'Suite 210', fcode: 8 }],
  documents: [OTHER],
});
const questions = JSON.stringify({
  success: true,
  sectionQuestions: [
    { inputId: 'q_1', inputType: 'singleLineResponse' },
    { inputId: 'q_2', documents: [PHOTO] },
  ],
});

beforeEach(async () => {
  await startClient({ session: { partyId: ME, showInspections: true }, server: () => undefined });
  await commit(inspections.add(dynamic));
  await commit(sectionQuestions.keep('17', '3', questions, '8'));
});

const stored = async () => {
  const keys: string[] = [];
  for await (const part of storedUnder(inspections.key(''))) keys.push(...part.keys());
  return keys;
};

test('an inspection that only the server can make is in no list until it has', async () => {
  const id = 'VANTROIDENTISID1VANTROIDENTISID';
  await commit([[myInspections.key, '{"data":[]}']]);
  await commit(inspections.add({ ...dynamic, serviceRequestId: id, externalMapping: id }));
  expect(await myInspections.ids()).not.toContain(id);
});

test('an inspection that the server lists for another reason than its assignee leaves the list when it is closed', async () => {
  const shared = decodeInspection({ ...dynamic, serviceRequestId: 18, assignedTo: 71 });
  await commit([
    [inspections.key('18'), JSON.stringify({ data: [shared] })],
    [myInspections.key, JSON.stringify({ data: [shared] })],
  ]);
  const write = aChange();
  await save(inspections, shared, write);
  expect(await myInspections.ids()).toContain('18');
  const end = (one: Inspection) => ({ ...one, status: 'Pending Completion' });
  await save(inspections, shared, { ...write, change: end });
  expect(await myInspections.ids()).not.toContain('18');
});

test("the photos of a section's questions are files of the inspection", async () => {
  await commit([[myInspections.key, JSON.stringify({ data: [dynamic] })]]);
  const found: unknown[] = [];
  for await (const files of inspections.files([myInspections])) found.push(...files!);
  expect(found).toEqual(expect.arrayContaining([PHOTO, OTHER]));
});

test('an answer changes its section with the write that tells of it', async () => {
  await save(
    inspections,
    dynamic,
    { ...aChange({ q_1: 'Dry' }), pending: 'Updated answers pending' },
    sectionQuestions.change('17', '3', (section) => ({
      ...section,
      sectionQuestions: section.sectionQuestions.map((one) => ({ ...one, value: 'Dry' })),
    })),
  );
  expect(await sectionQuestions.read('17', '3')).toMatchObject({
    success: true,
    sectionQuestions: [{ inputId: 'q_1', value: 'Dry' }, { documents: [PHOTO] }],
  });
  expect((await inspections.read('17'))!.history).toMatchObject([{ isPending: true }]);
});

test('sections go from the device with their inspection', async () => {
  await commit([[myInspections.key, JSON.stringify({ data: [dynamic] })]]);
  expect(await stored()).toHaveLength(4);
  const groups = await inspections.keepList(myInspections, {
    rows: [],
    reply: '{"data":[]}',
    code: '1',
  });
  await commit(
    groups.flatMap((group) => (typeof group === 'function' ? group(() => false) : group)),
  );
  expect(await stored()).toEqual([]);
});

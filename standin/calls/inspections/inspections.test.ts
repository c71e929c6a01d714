import { expect, test } from 'vitest';
import { createData, DEMO } from '../../data/data.ts';
import type { Inspection } from '../../data/inspections/inspections.ts';
import { changeInspection, createInspection } from './inspection-changes.ts';
import { listInspectionTemplates } from './inspection-templates.ts';
import { listInspections, listSectionQuestions, ownInspections } from './inspections.ts';
import { ROUTES } from '../../routes.ts';
import type { Route } from '../route.ts';

const NOW = new Date('2027-03-01T12:00:00').getTime();

interface Question {
  readonly inputId: string;
  readonly inputType: string;
  readonly answerId: string;
  readonly externalKey?: string;
  readonly value: string;
  readonly options?: readonly Choice[];
  readonly checkboxes?: readonly Choice[];
}
interface Choice {
  readonly id: string;
  readonly selected: boolean;
}
interface Sent {
  readonly templateId: number;
  readonly serviceRequestId: number;
  readonly headerQuestions: readonly Question[];
  readonly bodyQuestions: readonly Question[];
  readonly sections?: readonly { readonly sectionId: number; readonly fcode: number }[];
}

function organization() {
  const data = createData(1, DEMO, NOW);
  const user = data.users[0]!;
  function ask(route: Route, parameters: Record<string, string> | [string, string][]) {
    const sent = new URLSearchParams(parameters);
    return route({ data, user, parameters: sent, files: [], at: NOW }) as {
      readonly success?: boolean;
      readonly data: readonly Sent[];
      readonly sectionQuestions: readonly Question[];
    };
  }
  const own = (kind: Inspection['kind']) =>
    ownInspections(data, user).find((one) => one.kind === kind)!;
  return { data, user, ask, own };
}

test('an answer changes its section alone, and each parameter may come more than once', () => {
  const { data, ask, own } = organization();
  const { id, sections } = own('dynamic');
  const read = () =>
    ask(listInspections, { sr: String(id), sections_only: '1' }).data[0]!.sections!;
  const before = read();
  const of = { sr: String(id), qsid: String(sections[3]!.id) };
  const [first] = ask(listSectionQuestions, of).sectionQuestions;
  ask(changeInspection, { sr: String(id), fsbmt: 'submitAnswers', [first!.inputId]: '2' });
  const [answered] = ask(listSectionQuestions, of).sectionQuestions;
  expect(answered!.options!.map(({ selected }) => selected)).toEqual([false, true, false]);
  const changed = read().filter(({ fcode }, place) => fcode !== before[place]!.fcode);
  expect(changed).toMatchObject([{ sectionId: expect.anything(), savedQuestions: 1 }]);

  const walk = [...data.inspections.values()][0]!;
  const boxes = ask(listInspections, { sr: String(walk.id) }).data[0]!.bodyQuestions.find(
    ({ inputType }) => inputType === 'multipleAnswerCheckbox',
  )!;
  const [one, , other] = boxes.checkboxes!.map((box): [string, string] => [boxes.inputId, box.id]);
  ask(changeInspection, [['sr', String(walk.id)], ['fsbmt', 'submitAnswers'], one!, other!]);
  expect([...walk.sections[0]!.questions[2]!.answer.chosen]).toEqual([0, 2]);
});

test('an inspection that a phone has made is answered by its keys, and created once', () => {
  const { data, user, ask } = organization();
  const [row] = ask(listInspectionTemplates, { ids_only: '1' }).data;
  const [template] = ask(listInspectionTemplates, { qrid: String(row!.templateId) }).data;
  const withKeys = (question: Question, place: number) => ({
    ...question,
    externalKey: `SSS${place}SSS`,
    externalAnswerIdKey: `AAA${place}AAA`,
    options: question.options?.map((_, index) => ({ externalKey: `SSS${place}.${index}SSS` })),
  });
  const copy = {
    ...template,
    headerQuestions: template!.headerQuestions.map((one) => withKeys(one, 100)),
    bodyQuestions: template!.bodyQuestions.map(withKeys),
  };
  const creation = {
    fsbmt: 'createInspection',
    inspectionName: 'Walk after the storm',
    id_site: '1201',
    prm_assign_to: String(user.party.id),
    sr_externalMapping: 'VANTROIDENTISID1VANTROIDENTISID',
    templateJSON: JSON.stringify(copy),
  };
  const count = data.inspections.size;
  expect(ask(createInspection, creation)).toEqual(ask(createInspection, creation));
  expect(data.inspections.size).toBe(count + 1);

  const mapping = { name: 'sr', externalMapping: creation.sr_externalMapping };
  const named = { extMappingJSON: JSON.stringify([mapping]) };
  const chosen = { externalMapping: 'SSS0SSS', externalAnswer: ['SSS0.1SSS'] };
  const prompt = {
    questionType: 'promptQuestion',
    externalMapping: 'SSS0.1SSS',
    externalAnswer: ['Bent'],
  };
  ask(changeInspection, {
    ...named,
    fsbmt: 'submitAnswers',
    answerJSON: JSON.stringify([chosen, prompt]),
  });
  const [made] = ask(listInspections, named).data;
  expect(made!.bodyQuestions[0]).toMatchObject({
    inputId: expect.stringMatching(/^q_/),
    externalKey: 'SSS0SSS',
    options: [{ selected: false }, { selected: true, promptValue: 'Bent' }, { selected: false }],
  });
});

test('a material can be created from an inspection', () => {
  const { ask, own } = organization();
  const { building } = own('classic');
  const material = { categoryid: '1', name: 'Door closer', unitCost: '40' };
  const sent = { fsbmt: 'submitCreateMaterial', id_site: String(building.id), ...material };
  expect(ask(ROUTES.get('UpdateIns')!, sent)).toMatchObject({ material: { name: 'Door closer' } });
  expect(building.materials.at(-1)).toMatchObject({ name: 'Door closer' });
});

import { expect, test } from 'vitest';
import { nameOf } from '../forms/custom-questions.ts';
import { promptOf } from './answering/asked.ts';
import { decodeInspection } from './inspection.ts';
import { withClientKeys } from './client-keys.ts';

const made = decodeInspection({
  headerQuestions: [{ inputId: 'SSS1SSS', externalKey: 'SSS1SSS', text: 'Weather' }],
  bodyQuestions: [
    {
      inputId: 'SSS2SSS',
      externalKey: 'SSS2SSS',
      externalAnswerIdKey: 'AAA2AAA',
      text: 'Doors',
      sectionId: 5,
      options: [
        { id: 'SSS3SSS', externalKey: 'SSS3SSS', promptExternalKey: 'SSSpSSS', title: 'Fail' },
      ],
    },
  ],
});
const [weather, doors] = [
  { text: 'Weather', inputId: 'q_1', sectionId: 105 },
  { text: 'Doors', inputId: 'q_2', sectionId: 105 },
];

test.each([
  ['by index and text', [{ ...doors, options: [{ id: 7, title: 'Fail' }] }]],
  [
    'by index and text in another form',
    [{ ...doors, text: '<b>Doors</b>&nbsp;', options: [{ id: 7, title: 'FAIL ' }] }],
  ],
  [
    'by its key',
    [weather, { ...doors, externalKey: 'SSS2SSS', options: [{ id: 7, title: 'Fail' }] }],
  ],
])('A question made here is known %s once it has a number', (_, bodyQuestions) => {
  const fresh = decodeInspection({ headerQuestions: [weather], bodyQuestions });
  const { headerQuestions, bodyQuestions: known } = withClientKeys(fresh, made);
  expect(headerQuestions[0]).toMatchObject({ inputId: 'q_1', externalKey: 'SSS1SSS' });
  expect(known.at(-1)).toMatchObject({
    inputId: 'q_2',
    externalKey: 'SSS2SSS',
    externalAnswerIdKey: 'AAA2AAA',
    options: [{ id: '7', externalKey: 'SSS3SSS', promptExternalKey: 'SSSpSSS' }],
  });
  expect(new Set(known.map(({ sectionId }) => sectionId))).toEqual(new Set(['5']));
  // The result stays the same when it is stored as text and read again.
  expect(decodeInspection(JSON.parse(JSON.stringify(withClientKeys(fresh, made))))).toEqual(
    withClientKeys(fresh, made),
  );
});

test('Another question at its index has nothing of it', () => {
  const fresh = decodeInspection({ bodyQuestions: [{ text: 'Lights', inputId: 'q_3' }] });
  expect(withClientKeys(fresh, made).bodyQuestions).toEqual(fresh.bodyQuestions);
});

test('What several machines are asked alike is answered for each by itself', () => {
  const ask = (id: number) => ({
    inputId: `q_${id}`,
    externalKey: 'SSS1SSS',
    options: [{ id: 1, externalKey: 'SSS2SSS', promptId: `p_${id}`, promptExternalKey: 'SSS3SSS' }],
  });
  const { bodyQuestions } = decodeInspection({ bodyQuestions: [ask(1), ask(2)] });
  expect(bodyQuestions.map(nameOf)).toEqual(['q_1', 'q_2']);
  const prompts = bodyQuestions.flatMap(({ options }) => options.map(promptOf));
  expect(prompts).toEqual(['p_1', 'p_2']);
});

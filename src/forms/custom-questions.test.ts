import { expect, test } from 'vitest';
import {
  answerParameters,
  questionsWithAnswers,
  decodeQuestion,
  questionsOf,
} from './custom-questions.ts';
import { answersTo } from './question.ts';
import { attach, decodeTemplate, propose } from './templates.ts';

const YES_NO = [
  { id: 'y', title: 'Yes' },
  { id: 'n', title: 'No', dispName: 'Not at all' },
];
const QUESTIONS = [
  { inputId: 'q1', inputType: 'singleLineResponse', text: 'Where?', defaultAnswer: 'Roof' },
  { inputId: 'q2', inputType: 'numericResponse', value: 3.5 },
  { inputId: 'q3', inputType: 'singleAnswerDropdown', options: YES_NO, defaultAnswer: 'No' },
  { inputId: 'q4', inputType: 'singleAnswerRadio', options: YES_NO },
  {
    inputId: 'q5',
    inputType: 'multipleAnswerCheckbox',
    mpId: 'm5',
    checkboxes: [
      { id: '7|Yes', title: 'Yes' },
      { id: '8|Perhaps', title: 'Perhaps' },
      { id: '9|No, Maybe', title: 'No, maybe' },
    ],
  },
  { inputId: 'q6', inputType: 'somethingNew', text: 'Read the manual', isRequired: true },
];

const LINE = { inputType: 'singleLineResponse' };
const NUMBER = { inputType: 'numericResponse', enforceMinNum: 'true', minNum: '5' };

test.each([{}, { maxChars: null }, { maxChars: '0' }])(
  'With a limit of %j all can be typed',
  (limit) => {
    const [question] = questionsOf([decodeQuestion({ ...LINE, enforceMaxChars: true, ...limit })]);
    expect([question!.longest, question!.faultIn(['Rain'])]).toEqual([undefined, undefined]);
  },
);

test.each<[object, string[], string | undefined]>([
  [{ ...LINE, isRequired: true }, [''], 'Question 2 is required'],
  [{ ...LINE, isRequired: true }, [' '], undefined],
  [{ ...LINE, enforceMaxChars: true, maxChars: '10' }, ['0123456789'], undefined],
  [
    { ...LINE, enforceMaxChars: true, maxChars: '10' },
    ['0123456789x'],
    'Response for Question 2 is too long',
  ],
  [NUMBER, [''], undefined],
  [{ ...NUMBER, isRequired: 'true' }, [''], 'Question 2 is required'],
  [NUMBER, ['4.9'], 'Question 2 cannot be less than 5'],
  [NUMBER, ['5'], undefined],
  [NUMBER, ['70-72'], 'Question 2 must be a number'],
  [
    { ...NUMBER, enforceMaxNum: true, maxNum: 9.5 },
    ['9.6'],
    'Question 2 cannot be greater than 9.5',
  ],
  [{ inputType: 'singleAnswerRadio', isRequired: true }, [], 'Question 2 is required'],
  [{ inputType: 'somethingNew', isRequired: true }, [], undefined],
])('To %j the answer %j', (question, answer, fault) => {
  const [, second] = questionsOf([LINE, question].map(decodeQuestion));
  expect(second!.faultIn(answer)).toBe(fault);
});

test('A record’s own questions are answered by their ids', () => {
  const questions = QUESTIONS.map(decodeQuestion);
  const nothing = answersTo(questionsOf(questions), {});
  expect(answerParameters(questions, nothing)).toEqual({ q1: '', q2: '3.5', q3: '', q5: [] });

  const answers = answersTo(questionsOf(questions), {
    q1: ['Cellar'],
    q2: ['1.50'],
    q3: ['n'],
    q4: ['y'],
    q5: ['7|Yes', '9|No, Maybe'],
  });
  const expected = {
    q1: 'Cellar',
    q2: '1.5',
    q3: 'n',
    q4: 'y',
    q5: ['7|Yes', '9|No%2C Maybe'],
    m5: ['7', '9'],
  };
  expect(answerParameters(questions, answers)).toEqual(expected);
  const kept = questionsWithAnswers(questions, answers);
  expect(answerParameters(kept, answersTo(questionsOf(kept), {}))).toEqual(expected);
});

test('A form put on a record is answered by keys of the client’s until the server has read it', () => {
  const template = decodeTemplate({ onStatus: 'New', color: 'red', questions: QUESTIONS });
  const proposed = questionsOf(propose(template));
  const answers = answersTo(proposed, { q5: ['7|Yes'] });
  expect(answers).toMatchObject({ q1: ['Roof'], q3: ['n'], q4: [] });

  const { parameters, questions } = attach(template, '101', answers, 'WOF');
  expect(parameters).toMatchObject({ q1: 'Roof', q3: 'n', q5: ['7|Yes'], m5: ['7'] });
  const sent = decodeTemplate(JSON.parse(String(parameters['templateJSON'])));
  expect(sent).toMatchObject({ color: 'red', categoryIssueId: '101' });
  expect(sent.questions[2]).toMatchObject({ inputId: 'q3', options: [{ id: 'y' }, { id: 'n' }] });

  const later = answerParameters(questions, answersTo(questionsOf(questions), {}));
  expect(Object.keys(later)).toEqual(['answerJSON']);
  const keyOf = (index: number) => sent.questions[index]!.externalKey;
  expect(JSON.parse(String(later['answerJSON']))).toEqual([
    entry('singleLineResponse', keyOf(0), 'Roof'),
    entry('numericResponse', keyOf(1), '3.5'),
    entry('singleAnswerDropdown', keyOf(2), sent.questions[2]!.options[1]!.externalKey),
    entry('multipleAnswerCheckbox', keyOf(4), sent.questions[4]!.checkboxes[0]!.externalKey),
  ]);
  expect(keyOf(0)).toMatch(/^WOF0\.\d+.*WOF$/);
});

test('A form that the server puts on records by itself is not sent along, one that says nothing is', () => {
  const sent = [{ onStatus: '' }, {}].map(
    (form) => attach(decodeTemplate(form), '21', {}, 'INCF').parameters['templateJSON'],
  );
  expect(sent).toEqual(['', expect.stringContaining('"categoryIssueId":"21"')]);
});

function entry(questionType: string, externalMapping: string, answer: string): object {
  return { questionType, externalMapping, externalAnswer: [answer] };
}

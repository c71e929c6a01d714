import { expect, test } from 'vitest';
import { encode } from '../../core/requests/builders.ts';
import type { Answers } from '../../forms/question.ts';
import { fileOf, type PendingPhoto } from '../../photos/pending-photos.ts';
import { decodeQuestion } from '../question.ts';
import { askedOf } from './asked.ts';
import { missingAmong, progressOf, wrongAmong } from './checks.ts';
import { changedAmong, positionOf, withAnswers } from './changed.ts';
import { answerParameters } from './parameters.ts';

const CHOICES = [
  { id: 1, title: 'Pass' },
  { id: 2, title: 'Fail', hasPrompt: true, promptId: 'p_2', promptPhotoRequired: 'true' },
  { id: 'na', title: 'N/A', allowNA: true },
];
const BOXES = [
  { id: '17|q_5', title: 'Boxes' },
  { id: '18|q_5', title: 'Else', hasPrompt: true, promptId: 'p_5', promptValue: 'Paint' },
];
const ANSWERED = CHOICES.map((choice) => ({ ...choice, selected: choice.id === 1 }));

const LINE = { inputType: 'singleLineResponse', enforceMaxChars: true, maxChars: 5 };
const NUMBER = { inputType: 'numericResponse', enforceMinNum: true, minNum: 20 };
const RADIO = { inputType: 'singleAnswerRadio', options: CHOICES };
const LIST = { inputType: 'singleAnswerDropdown', options: CHOICES };
const MULTIPLE = { inputType: 'multipleAnswerCheckbox', mpId: 'mp_5', checkboxes: BOXES };
const SCAN = { inputType: 'scanResponse' };
const PHOTO = { inputType: 'photoResponse' };

const photo = fileOf({ isPhoto: true, link: '/device/1.jpg' } as PendingPhoto);
const ask = (question: object, photos = 0) =>
  askedOf(
    decodeQuestion({ inputId: 'q_5', answerId: 55, text: 'What?', section: 'Lobby', ...question }),
    3,
    Array.from({ length: photos }, () => photo),
  );
const told = (question: object, entered: Answers, photos = 0) => {
  const asked = ask(question, photos);
  return answerParameters([asked.question], changedAmong([asked], entered));
};

test.each<[string, object, Answers, string]>([
  ['nothing was entered', { ...LINE, value: 'Old' }, {}, ''],
  ['a text was removed', { ...LINE, value: 'Old' }, { q_5: [''] }, 'q_5='],
  ['a number is as short as it can be', NUMBER, { q_5: ['70.50'] }, 'q_5=70.5'],
  ['no round button is pressed', RADIO, { p_2: ['Bent'] }, 'p_2=Bent'],
  ['a choice comes with its text', RADIO, { q_5: ['2'], p_2: ['Bent'] }, 'q_5=2&p_2=Bent'],
  ['a choice was taken back', { ...LIST, options: ANSWERED }, { q_5: [''] }, 'q_5=&p_2='],
  ['a choice is no longer offered', { ...LIST, options: ANSWERED }, { q_5: ['9'] }, 'q_5=1&p_2='],
  ['no box is ticked any more', MULTIPLE, { q_5: [] }, 'q_5=&p_5=Paint'],
  [
    'each box has parameters of its own',
    MULTIPLE,
    { q_5: ['17|q_5', '18|q_5'], p_5: ['Oil'] },
    'q_5=17%7Cq_5&q_5=18%7Cq_5&mp_5=17&mp_5=18&p_5=Oil',
  ],
  [
    'a place comes with where the user was',
    SCAN,
    { q_5: ['Tower A', 'Floor 3'], [positionOf('q_5')]: ['45.5', '-122.6'] },
    'q_5=Tower%20A%3BFloor%203&Q_longitude5=-122.6&Q_latitude5=45.5',
  ],
])('When %s, the server is told so', (_, question, entered, expected) => {
  expect(encode(told(question, entered), true)).toBe(expected);
});

test('A photo is told once as the answer that it is', () => {
  expect([told(PHOTO, {}), told(PHOTO, {}, 1)]).toEqual([{}, { q_5: ['photo'] }]);
  expect(told({ ...PHOTO, value: 'photo' }, {}, 1)).toEqual({});
});

const NEW = { inputId: 'SSS5SSS', externalKey: 'SSS5SSS' };
const KEYED = CHOICES.map((choice, index) => ({
  ...choice,
  ...(choice.allowNA ? {} : { id: `SSS5.${index}SSS` }),
  externalKey: `SSS5.${index}SSS`,
  ...(choice.hasPrompt && { promptId: 'SSSpSSS', promptExternalKey: 'SSSpSSS' }),
}));

test.each<[object, Answers, object[]]>([
  [LINE, { SSS5SSS: ['Rain'] }, [{ externalAnswer: ['Rain'] }]],
  [
    { ...RADIO, options: KEYED },
    { SSS5SSS: ['SSS5.1SSS'], SSSpSSS: ['Bent'] },
    [
      { externalAnswer: ['SSS5.1SSS'] },
      { questionType: 'promptQuestion', externalMapping: 'SSS5.1SSS', externalAnswer: ['Bent'] },
    ],
  ],
  [{ ...RADIO, options: KEYED }, { SSS5SSS: ['SSS5.2SSS'] }, [{ externalAnswer: ['na'] }]],
  [
    { ...MULTIPLE, checkboxes: KEYED },
    { SSS5SSS: [] },
    [{ externalAnswer: [], multiPromptExternalMappings: [] }],
  ],
])('An inspection made here is answered by its keys: %j', (question, entered, entries) => {
  const { answerJSON, ...others } = told({ ...question, ...NEW }, entered);
  expect(others).toEqual({});
  expect(JSON.parse(String(answerJSON))).toMatchObject([
    { externalMapping: 'SSS5SSS', ...entries[0] },
    ...entries.slice(1),
  ]);
});

const TOO_LONG = 'Response for Lobby, Question 3 is too long';
const MISSING = 'Please answer all required questions';
const WITHOUT_PHOTO = 'Upload image for this question';

test.each<[object, Answers, number, string | undefined, string | undefined, string?]>([
  [LINE, {}, 0, undefined, undefined],
  [LINE, { q_5: ['Cloudy'] }, 0, TOO_LONG, undefined],
  [{ ...LINE, isRequired: true }, {}, 0, undefined, 'q_5'],
  [
    { ...LINE, isPhotoRequired: 'true' },
    { q_5: ['Rain'] },
    0,
    undefined,
    'takePhoto_55',
    WITHOUT_PHOTO,
  ],
  [{ ...LINE, isPhotoRequired: 'true' }, {}, 1, undefined, undefined],
  [NUMBER, { q_5: ['12'] }, 0, 'Lobby, Question 3 cannot be less than 20', undefined],
  [NUMBER, { q_5: [''] }, 0, undefined, undefined],
  [{ ...LIST, isRequired: true }, { q_5: [''] }, 0, undefined, 'q_5'],
  [RADIO, { q_5: ['1'] }, 0, undefined, undefined],
  [RADIO, { q_5: ['2'] }, 0, undefined, 'takePhoto_55', WITHOUT_PHOTO],
  [RADIO, { q_5: ['2'] }, 1, undefined, undefined],
  [{ ...SCAN, isRequired: true }, {}, 0, undefined, 'scanQr_q_5'],
  [{ ...SCAN, isRequired: true, value: 'Tower A' }, {}, 0, undefined, undefined],
  [{ ...PHOTO, isRequired: true }, {}, 0, undefined, 'takePhoto_55'],
  [{ ...PHOTO, isRequired: true }, {}, 1, undefined, undefined],
  [{ inputType: 'somethingNew', isRequired: true }, {}, 0, undefined, undefined],
])('%j with %j and %i photos', (question, entered, photos, wrong, field, text = MISSING) => {
  const asked = [ask(question, photos)];
  expect(wrongAmong(asked, entered)?.text).toBe(wrong);
  expect(missingAmong(asked, entered)).toEqual(field && { text, field });
});

test('Saved answers are no longer new, and tell how far a section is', () => {
  const questions = [
    { ...RADIO, isRequired: true },
    { ...LINE, inputId: 'q_6', isRequired: true },
    { ...SCAN, inputId: 'q_7' },
  ].map((question) => ask(question).question);
  const asked = questions.map((question) => askedOf(question, 1, []));
  const answers = changedAmong(asked, { q_5: ['2'], p_2: ['Bent'], q_7: ['Tower A', 'Floor 3'] });
  const after = withAnswers(questions, answers);
  expect(after[1]).toBe(questions[1]);
  expect(after[2]!.value).toBe('Tower A;Floor 3');
  const now = after.map((question) => askedOf(question, 1, [photo]));
  expect(now[0]!.shown).toMatchObject({
    answer: ['2'],
    choices: [{}, { opens: { answer: ['Bent'] } }, {}],
  });
  expect(progressOf(now)).toEqual({ savedQuestions: 2, allQuestions: 3, sectionComplete: false });
});

test('What is asked about the whole inspection takes no photos, so that none holds it up', () => {
  const question = decodeQuestion({ ...LINE, inputId: 'q_1', text: 'Weather', isPhotoRequired: 1 });
  expect(missingAmong([askedOf(question)], {})).toBeUndefined();
  const long = wrongAmong([askedOf(question)], { q_1: ['Cloudy'] });
  expect(long!.text).toBe('Response for Weather is too long');
});

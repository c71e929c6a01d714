import { expect, test } from 'vitest';
import type { Answers } from '../../forms/question.ts';
import { decodeQuestion } from '../question.ts';
import { askedOf } from './asked.ts';
import { passesAmong } from './passing.ts';
import { rebaser } from './rebaser.ts';

const QUESTION = {
  inputId: 'q_5',
  inputType: 'singleAnswerRadio',
  options: [
    { id: 1, title: 'Pass' },
    { id: 2, title: 'Fail', hasPrompt: true, promptId: 'p_2' },
  ],
};
const answered = (chosen: number, promptValue = '') => ({
  ...QUESTION,
  options: QUESTION.options.map((one) => ({ ...one, promptValue, selected: one.id === chosen })),
});
const PASSED = { q_5: ['1'], p_2: [''] };

test.each<[string, object, Answers, object[]]>([
  ['that is open', QUESTION, {}, [{ answers: PASSED, isOther: false }]],
  ['that has passed', answered(1), {}, []],
  ['that has failed, with words', answered(2, 'Bent'), {}, [{ answers: PASSED, isOther: true }]],
  ['where Fail is only typed', answered(1), { q_5: ['2'] }, [{ answers: PASSED, isOther: true }]],
  ['where Pass is only typed', QUESTION, { q_5: ['1'] }, [{ answers: PASSED, isOther: false }]],
  ['that can’t pass', { ...QUESTION, options: [{ id: 2, title: 'Fail' }] }, {}, []],
])('Pass All and a question %s', (_, question, entered, passes) => {
  expect(passesAmong([askedOf(decodeQuestion(question), 1)], entered)).toEqual(passes);
});

const TOLD = { fsbmt: 'submitAnswers', q_5: ['1'], p_2: '', q_6: ['1'] };

test.each([
  { data: [{ bodyQuestions: [answered(2), { inputId: 'q_6' }] }] },
  { sectionQuestions: [answered(2), { inputId: 'q_6' }] },
])('What was answered since is not told: %j', (reply) => {
  expect(rebaser.parametersFrom(reply, '17', TOLD)).toEqual({ fsbmt: 'submitAnswers', q_6: ['1'] });
});

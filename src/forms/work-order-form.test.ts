import { expect, test } from 'vitest';
import { answersTo, type Answers } from './question.ts';
import { formWithAnswers, decodeForm, formParameters, questionsOf } from './work-order-form.ts';

const METER = { inputType: 'Meter', valueType: 'Number', label: 'Pressure', fieldName: 'psi' };

/** What is wrong with the only field of a form. */
function faultWith(field: object, answer?: string): string | undefined {
  const [question] = questionsOf(decodeForm({ questions: [{ fieldName: 'a', ...field }] }));
  return question!.faultIn(answer === undefined ? question!.answer : [answer]);
}

test.each<[object, string | undefined, string | undefined]>([
  [
    { inputType: 'Text Input', label: 'Serial', isRequired: 'true' },
    undefined,
    'Please fill in Serial.\nIt is a required field.',
  ],
  [{ inputType: 'Text Input', label: 'Serial', isRequired: true }, '17', undefined],
  [
    { inputType: 'Select List', label: 'Floor', listValues: ['1'], isRequired: true },
    '',
    'Please fill in Floor.\nIt is a required field.',
  ],
  [{ inputType: 'Hidden', isRequired: true }, '', undefined],
  [{ inputType: 'Text', isRequired: true }, undefined, undefined],
  [{ ...METER, valueType: '' }, 'high', undefined],
  [METER, 'high', 'Pressure must be a number'],
  [{ ...METER, rangeValues: '10 to 20' }, '', undefined],
  [{ ...METER, rangeValues: '10 to 20' }, '20', undefined],
  [
    { ...METER, rangeValues: '5.0 to 20' },
    '4.9',
    'Your input for Pressure is out of range.\nPlease provide a number from 5 to 20',
  ],
  [{ ...METER, rangeValues: '0-100' }, '250', undefined],
])('Of %j the answer %j', (field, answer, fault) => {
  expect(faultWith(field, answer)).toBe(fault);
});

test('Answers go out under their fields’ names, and are kept with the form', () => {
  const form = decodeForm({
    editable: 'true',
    note: 'kept as it came',
    questions: [
      { inputType: 'Text', label: 'Read the gauge' },
      { inputType: 'Hidden', fieldName: 'unit', savedValue: 'psi' },
      { ...METER, savedValue: '40' },
      { inputType: 'Select List', fieldName: 'state', listValues: ['Good', 'Bad'] },
    ],
  });
  const entered: Answers = { psi: ['1.50'], state: ['No longer offered'] };
  const answers = answersTo(questionsOf(form), entered);
  expect(formParameters(form, answers)).toEqual({ unit: 'psi', psi: '1.5', state: '' });

  const answered = decodeForm(JSON.parse(JSON.stringify(formWithAnswers(form, answers))));
  expect(answered).toMatchObject({ editable: true, note: 'kept as it came' });
  expect(formParameters(answered, answersTo(questionsOf(answered), {}))).toEqual({
    unit: 'psi',
    psi: '1.5',
    state: '',
  });
});

import { expect, test } from 'vitest';
import { decodeSection } from './layout.ts';
import { faultOf, parametersOf } from './own-fields.ts';

const OPTIONS = [
  { id: 'o0', name: '-- Select --' },
  { id: 'o1', name: 'One' },
  { id: 'o2', name: 'Two' },
];
const sectionWith = (...udfs: object[]) =>
  decodeSection({
    id: 1,
    name: 'Pump',
    udfs: udfs.map((field, index) => ({
      id: `f${index}`,
      label: 'Flow',
      pairValues: OPTIONS,
      ...field,
    })),
  });

test.each([
  [{ widgetType: 'Text', required: 'true', value: '  ' }, ' is required'],
  [{ widgetType: 'Date', required: 'true' }, ' is required'],
  [{ widgetType: 'Text', maxCharacters: '10', value: '12345678 10' }, ' is too long'],
  [{ widgetType: 'Text', maxCharacters: '0', value: 'Main' }, undefined],
  [{ widgetType: 'Numeric', maxNumeric: '10', value: '12abc' }, ' cannot be greater than 10'],
  [{ widgetType: 'Numeric', minNumeric: '10', value: '9.5' }, ' cannot be less than 10'],
  [{ widgetType: 'Numeric', maxNumeric: '10', value: 'abc' }, ' is invalid'],
  [{ widgetType: 'Numeric', value: '' }, undefined],
  [{ widgetType: 'Select', required: 'true', value: 'o0' }, ' is required'],
  [{ widgetType: 'Select', required: 'true', value: 'no option any more' }, undefined],
  [{ widgetType: 'MultiSelect', required: 'true' }, ' is required'],
  [{ widgetType: 'Checkbox', required: 'true', value: 'false' }, ' is required'],
  [{ widgetType: 'Radio', required: 'true' }, ' is required'],
  [{ widgetType: 'Text', required: 'true', readOnly: 'true' }, undefined],
  [{ widgetType: 'Signature', required: 'true' }, undefined],
])('%o: %s', (field, ending) => {
  const expected = ending && `Response for question Flow in Pump section${ending}`;
  expect(faultOf([sectionWith(field)])?.text).toBe(expected);
});

test('A read-only field is passed over, and only that', () => {
  const readOnly = { widgetType: 'Text', required: 'true', readOnly: 'true' };
  const missing = { widgetType: 'Text', required: 'true' };
  expect(faultOf([sectionWith(readOnly, missing)])?.field).toBe('f1');
});

test('Each kind is sent in its own way, and an unknown one not at all', () => {
  const section = sectionWith(
    { widgetType: 'Select', value: 'o0' },
    { widgetType: 'Select', value: 'o2' },
    { widgetType: 'MultiSelect', value: 'o1,o2' },
    { widgetType: 'Checkbox', value: true },
    { widgetType: 'Checkbox', value: 'false' },
    { widgetType: 'Date', value: 'some day' },
    { widgetType: 'Signature', value: 'x' },
  );
  expect(parametersOf([section])).toEqual({
    f0: '',
    f1: 'o2',
    f2: 'o1,o2',
    f3: 'on',
    f4: '',
    f5: 'some day',
  });
});

import { expect, test } from 'vitest';
import { createOrganization } from '../organization.ts';
import { takeAnswers } from './answers.ts';

test('questions that a phone has put on an order are answered by its keys, and by their new ids', () => {
  const [order] = createOrganization().workOrdersOf('tech@example.com');
  const answer = (parameters: Record<string, string>) =>
    takeAnswers(order!, new URLSearchParams(parameters));
  const box = (id: string) => ({ id, title: id, externalKey: `key ${id}`, selected: false });
  const question = {
    inputId: 'q1',
    externalKey: 'key',
    value: '',
    options: [],
    checkboxes: [box('Wet'), box('Cold, dark')],
  };
  const chosen = () => order!.questions[0]!.checkboxes.map(({ selected }) => selected);

  answer({ templateJSON: JSON.stringify({ questions: [question] }), q1: 'Wet,Cold%2C dark' });
  expect(chosen()).toEqual([true, true]);
  answer({
    answerJSON: JSON.stringify([{ externalMapping: 'key', externalAnswer: ['key Wet'] }]),
  });
  expect(chosen()).toEqual([true, false]);
  const { inputId, checkboxes } = order!.questions[0]!;
  expect(inputId).not.toBe('q1');
  answer({ [inputId]: checkboxes[1]!.id.replaceAll(',', '%2C') });
  expect(chosen()).toEqual([false, true]);
});

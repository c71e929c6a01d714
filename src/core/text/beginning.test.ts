import { expect, test } from 'vitest';
import { beginningOf } from './beginning.ts';

const words = (count: number) => 'damp '.repeat(count).trimEnd();

test.each([
  ['nothing', '', ''],
  ['a few lines', 'Leak\n\nbelow the sink', 'Leak\n\nbelow the sink'],
  ['little more than is shown', words(60), words(60)],
  ['many words', words(200), `${words(36)}…`],
  ['many lines', '1\n2\n\n4\n5\n6\n7\n8', '1\n2\n\n4…'],
  ['one endless word', 'x'.repeat(2000), `${'x'.repeat(180)}…`],
])('of %s', (_, text, beginning) => {
  expect(beginningOf(text)).toBe(beginning);
});

import { expect, test } from 'vitest';
import { composeComment, faultIn } from './comment-rules.ts';

const long = 'x'.repeat(300);

test.each([
  ['nothing but blanks', { quickReply: '', text: '  ' }, true, 'Please enter a comment'],
  ['nothing, where nothing is asked for', { quickReply: '', text: '' }, false, undefined],
  ['a quick reply alone', { quickReply: 'On my way', text: '' }, true, undefined],
  ['400 characters in both', { quickReply: 'y'.repeat(100), text: long }, true, undefined],
  [
    'one character too many',
    { quickReply: 'y'.repeat(101), text: long },
    false,
    'Comment exceeds the limit by 1 characters',
  ],
])('Judges %s', (_comment, typed, isRequired, fault) => {
  expect(faultIn(typed, isRequired)).toBe(fault);
});

test('The text goes out as typed, behind the quick reply where there are any', () => {
  expect(composeComment({ quickReply: '', text: 'Done ' }, false)).toBe('Done ');
  expect(composeComment({ quickReply: '', text: 'Done' }, true)).toBe(' Done');
  expect(composeComment({ quickReply: 'On my way', text: '' }, true)).toBe('On my way ');
});

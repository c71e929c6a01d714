import { expect, test } from 'vitest';
import { integer, list } from '../text/decode.ts';
import { decodeReply } from './reply.ts';

const rows = (reply: string) =>
  decodeReply(reply, ({ data }) =>
    Array.isArray(data) ? list(data, (row) => integer(row)) : undefined,
  );

test.each([
  '{"data":[1,2]}',
  JSON.stringify('{"data":[1,2]}'),
  '{"success":"true","data":["1",2]}',
])('reads %s', (reply) => expect(rows(reply)).toEqual([1, 2]));

test.each([
  ['<html>Out of order</html>', 'unreadable'],
  ['', 'unreadable'],
  ['[1]', 'unreadable'],
  ['null', 'unreadable'],
  ['{"success":true}', 'unreadable'],
  ['{"success":false,"data":[]}', 'refused'],
  ['{"success":"false"}', 'refused'],
])('%s is a failed load: %s', (reply, reason) => {
  expect(() => rows(reply)).toThrow(expect.objectContaining({ reason }));
});

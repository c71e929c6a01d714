import { expect, test } from 'vitest';
import { integer, list } from '../text/decode.ts';
import { decodeReply } from './reply.ts';

const rows = (reply: string) =>
  decodeReply(reply, ({ data }) =>
    Array.isArray(data) ? list(data, (row) => integer(row)) : undefined,
  ).value;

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

test.each([
  ['as JSON', String.raw`{"name":"Ann \\ \"Bo\" \u00e9"}`, 'Ann \\ "Bo" é'],
  ['with bare backslashes', String.raw`{"name":"CORP\ann, \"Bo\""}`, 'CORP\\ann, "Bo"'],
  [
    'with bare backslashes, as the JSON text of a JSON text',
    JSON.stringify(String.raw`{"name":"CORP\ann"}`),
    'CORP\\ann',
  ],
])('reads a reply %s, and gives what can be stored', (_, reply, name) => {
  const { text, value } = decodeReply(reply, (fields) => fields['name']);
  expect(value).toBe(name);
  expect(JSON.parse(text)).toEqual({ name });
});

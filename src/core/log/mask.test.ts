import { expect, test } from 'vitest';
import { mask } from './mask.ts';

test.each([
  ['a form', 'json=T&j_password=pa%22ss+1&tz=1', 'json=T&j_password=****&tz=1'],
  [
    'an address',
    'https://a.example/x?QTOK=abc-1&md=2 failed',
    'https://a.example/x?QTOK=****&md=2 failed',
  ],
  [
    'a header line',
    'X-QOR-AppId: app\r\nQTOK: abc\r\nmd: 2',
    'X-QOR-AppId: app\r\nQTOK: ****\r\nmd: 2',
  ],
  [
    'a person',
    'FV_P_NAME=Ann%20Lee&FV_P_DOB=&FV_POLICE=true',
    'FV_P_NAME=****&FV_P_DOB=****&FV_POLICE=true',
  ],
  [
    'a history',
    '[{"details":"Added party: Ann \\"Nan\\", Lee","by":"Bob"}]',
    '[{"details":"Added party: ****","by":"Bob"}]',
  ],
  ['what came to somebody’s help', 'FV_EMGSVC_PERSON=Ann&n=1', 'FV_EMGSVC_PERSON=****&n=1'],
  [
    'a signature on its way',
    'usrcmt=Signed%20by%20Ann%20Lee&signatureNameFirst=Ann&n=1',
    'usrcmt=Signed%20by%20****&signatureNameFirst=****&n=1',
  ],
  [
    'a signature that the server has',
    `{"notes":"Signed by Ann Lee","datapair":["image/png;base64","${'iVBOR+w0K\\/x'.repeat(40)}=="],"n":1}`,
    '{"notes":"Signed by ****","datapair":["image/png;base64","****"],"n":1}',
  ],
  [
    'a history that was cut off',
    '[{"details":"Added party: Ann L',
    '[{"details":"Added party: ****',
  ],
  ['what was cut off', '{"QTOK":"abc\\', '{"QTOK":"****'],
  ['cookies', 'Set-Cookie: JSESSIONID=1; Path=/', 'Set-Cookie: ****'],
])('in %s', (_, text, masked) => {
  expect(mask(text)).toBe(masked);
});

test('in JSON, and in JSON kept as a text inside JSON', () => {
  const reply = { name: 'Ann', QTOK: 'a"b\\c', j_password: 'x&y z', id: 5 };
  const masked = { name: 'Ann', QTOK: '****', j_password: '****', id: 5 };
  expect(mask(JSON.stringify(reply))).toBe(JSON.stringify(masked));
  expect(mask(JSON.stringify({ reply: JSON.stringify(reply), n: 1 }))).toBe(
    JSON.stringify({ reply: JSON.stringify(masked), n: 1 }),
  );
  for (const QTOK of ['ends in \\', '\\\\', '', '"', '\\"', 'a","QTOK":"b']) {
    const once = JSON.stringify({ QTOK, id: '5' });
    expect(JSON.parse(mask(once)), QTOK).toEqual({ QTOK: '****', id: '5' });
    const twice = mask(JSON.stringify({ reply: JSON.stringify({ reply: once }), n: 1 }));
    const { reply } = JSON.parse((JSON.parse(twice) as { reply: string }).reply) as {
      reply: string;
    };
    expect(JSON.parse(reply), QTOK).toEqual({ QTOK: '****', id: '5' });
  }
  const numbered = { QTOK: 88_120_934, id: 5 };
  expect(mask(JSON.stringify({ reply: JSON.stringify(numbered), ...numbered }))).toBe(
    JSON.stringify({ reply: JSON.stringify({ QTOK: '****', id: 5 }), QTOK: '****', id: 5 }),
  );
  expect(mask(JSON.stringify({ forcePostData: 'j_username=a&j_password=secret', md: 1 }))).toBe(
    JSON.stringify({ forcePostData: 'j_username=a&j_password=****', md: 1 }),
  );
});

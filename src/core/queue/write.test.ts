import { expect, test, vi } from 'vitest';
import { requestUrl, getPropsReq, getPropsReqPM } from './write.ts';

vi.mock('../session/session.ts', () => ({
  getPMO: () => ({ protocol: 'https', endpoint: 'server.example' }),
}));

const BASE = 'https://server.example/zadader/servlet/';
const OPTIONS = { module_name: 'workorders', touches: 'details' } as const;

test('a write carries its parameters in their order, then what the queue says of it', () => {
  const parameters = { fsbmt: 'submitComment', comment: 'a+b', sr: 7, tz: 1000 } as const;
  expect(requestUrl(getPropsReq(parameters, OPTIONS), { utoken: 17, ftime: 2, QueueTime: 0 })).toBe(
    `${BASE}OBMB?fsbmt=submitComment&comment=a%2Bb&sr=7&tz=1000&qorBT=OB&json=T&utoken=17&ftime=2&QueueTime=0`,
  );
});

test.each([
  ['keeps a business type of its own', { qorBT: 'I' }, false, 'qorBT=I&'],
  ['joins a list', { n: [1, 2] }, false, 'n=1,2&'],
  ['repeats the name of a list', { n: [1, 2] }, true, 'n=1&n=2&'],
  ['sends an empty list as an empty value', { n: [] }, false, 'n=&'],
  [
    'leaves out an empty list whose name would be repeated',
    { n: [], m: 1 },
    true,
    'submitSaveDetails&m=1&',
  ],
])('a write %s', (_, told, useDoubleNames, part) => {
  const parameters = { fsbmt: 'submitSaveDetails', ...told } as const;
  expect(requestUrl(getPropsReq(parameters, OPTIONS, useDoubleNames), {})).toContain(part);
  const other = requestUrl(getPropsReqPM(parameters, OPTIONS, useDoubleNames), {});
  expect(other).toMatch(`${BASE}OBMBPM?`);
});

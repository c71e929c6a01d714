import { expect, test } from 'vitest';
import { refer, serviceRequest } from './reference.ts';

const person = (id: string) => ({ name: 'pid', objectType: 'INCIDENT_PERSON', id });

test('Records are named by their ids, those created here together by their placeholders', () => {
  expect(refer(serviceRequest('17'), person('4'))).toEqual({ sr: '17', pid: '4' });

  const created = refer(serviceRequest('VANTROIDENTINCID1'), person('VANTROIDENTPID2'));
  expect(Object.keys(created)).toEqual(['extMappingJSON']);
  expect(JSON.parse(created['extMappingJSON']!)).toEqual([
    { name: 'sr', objectType: 'SERVICE_REQUEST', externalMapping: 'VANTROIDENTINCID1' },
    { name: 'pid', objectType: 'INCIDENT_PERSON', externalMapping: 'VANTROIDENTPID2' },
  ]);
});

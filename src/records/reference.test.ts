import { expect, test } from 'vitest';
import { decodeIdentity, lastingId, referenceParameters, serviceRequest } from './reference.ts';

const person = (id: string) => ({ name: 'pid', objectType: 'INCIDENT_PERSON', id });

test('Records are named by their ids, those created here together by their placeholders', () => {
  expect(referenceParameters(serviceRequest('17'), person('4'))).toEqual({ sr: '17', pid: '4' });

  const created = referenceParameters(
    serviceRequest('VANTROIDENTINCID1'),
    person('VANTROIDENTPID2'),
  );
  expect(Object.keys(created)).toEqual(['extMappingJSON']);
  expect(JSON.parse(created['extMappingJSON']!)).toEqual([
    { name: 'sr', objectType: 'SERVICE_REQUEST', externalMapping: 'VANTROIDENTINCID1' },
    { name: 'pid', objectType: 'INCIDENT_PERSON', externalMapping: 'VANTROIDENTPID2' },
  ]);
});

test('A record that no phone has made goes by its number, whatever the server sends for none', () => {
  const names = [0, '0', '', null].map((externalMapping) =>
    lastingId(decodeIdentity({ serviceRequestId: 17, externalMapping })),
  );
  expect(new Set(names)).toEqual(new Set(['17']));
});

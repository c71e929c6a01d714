import { expect, test } from 'vitest';
import { decodeSession } from '../../core/session/session-decode.ts';
import { loaderNames } from './load-order.ts';

const server = { protocol: 'https', endpoint: 'login.example' } as const;

test.each([
  [{ showInspections: true }, true],
  [{ showTenantComm: true }, true],
  [{ showInspections: true, vendorEmployee: true }, false],
  [{ showInspections: true, vendorEmployee: true, vendorWOCreate: true }, true],
  // Whoever sees work orders fills in their forms.
  [{ showWO: true, vendorEmployee: true }, true],
])('who may create or see work orders has their forms: %j', (rights, isLoaded) => {
  const session = decodeSession(rights, server, '');
  const names = loaderNames({ kind: 'first', session }, () => true);
  expect(names.includes('loadIncidentTemplates')).toBe(isLoaded);
});

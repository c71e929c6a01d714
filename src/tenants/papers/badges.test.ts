import { expect, test } from 'vitest';
import { decodeCertificate, decodeLease } from '../tenant.ts';
import { certificateBadge, leaseBadge } from './badges.ts';

/** Critical, but for those in brackets. */
const papers = (statuses: string) =>
  (statuses ? statuses.split(' ') : []).map((status) => ({
    status: status.replaceAll(/[()]/g, ''),
    alert: !status.startsWith('('),
  }));

test.each([
  ['', 'gray', false, false],
  ['(green) (yellow)', 'green', false, false],
  ['(green) orange', 'orange', true, true],
  ['yellow orange', 'orange', false, true],
  ['yellow yellow', 'yellow', false, true],
  ['yellow orange red', 'red', false, true],
])('certificates that are %j are %s', (statuses, status, isOne, isCritical) => {
  const certificates = papers(statuses).map(decodeCertificate);
  const badge = certificateBadge(certificates, { selfInsured: false });
  expect([badge.status, badge.paper !== undefined, badge.isCritical]).toEqual([
    status,
    isOne,
    isCritical,
  ]);
  expect(certificateBadge(certificates, { selfInsured: true }).status).toBe('self-insured');
});

test.each([
  ['', 'missing', false],
  ['(red)', 'green', false],
  ['yellow (red)', 'yellow', true],
  ['yellow red', 'red', false],
  ['yellow yellow', 'yellow', false],
])('leases that are %j are %s', (statuses, status, isOne) => {
  const badge = leaseBadge(papers(statuses).map(decodeLease));
  expect([badge.status, badge.paper !== undefined]).toEqual([status, isOne]);
});

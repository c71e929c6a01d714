import { expect, test } from 'vitest';
import { mergeEquipment } from './rebasing.ts';

const before = { site_id: '5', qorequiplocid: '501', make: 'Acme' };
const chosen = { ...before, qorequiplocid: '502' };

test.each([
  ['stays where the user has put it', before, '502'],
  ['stays where it was moved to', { ...before, site_id: '6', qorequiplocid: '601' }, '601'],
])('equipment %s', (_, server, suite) => {
  expect(mergeEquipment(server, before, chosen)).toEqual({ ...server, qorequiplocid: suite });
});

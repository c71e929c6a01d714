import { expect, test } from 'vitest';
import { contactsFor, decodeTypes, typesOf, typesToCreate } from './types.ts';

/** As the server sends it: ids as numbers here and texts there, flags as words. */
const SENT = {
  impairmentTypeData: [
    { id: 1, name: 'Other', profileId: 0 },
    { id: 2, name: 'Sprinklers', profileId: '7' },
    { id: '3', name: 'Fire alarm', profileId: 8 },
  ],
  notificationProfileData: [
    {
      id: 7,
      groupId: 40,
      contacts: [
        { contactTypeId: 5, isCreated: 'true', isRestored: true },
        { contactTypeId: 6, isCreated: 'false', isRestored: 'true' },
      ],
    },
    { id: 8, groupId: 41, contacts: [] },
  ],
  bldgData: [
    {
      id: 1201,
      groupId: '40',
      keyContacts: [
        { id: 1, name: 'Ann', phone: '555', contactTypeId: '5' },
        { id: 2, name: 'Ben', phone: '556', contactTypeId: 6 },
        { id: 1, name: 'Ann', phone: '555', contactTypeId: 5 },
        { id: 3, name: 'Cid', phone: '557', contactTypeId: 9 },
      ],
    },
  ],
};
const TYPES = decodeTypes(SENT);

test('A building has the types whose profile serves it; a new one may be of any that has none', () => {
  const names = (types: readonly { name: string }[]) => types.map(({ name }) => name);
  expect(names(typesOf(TYPES, '1201'))).toEqual(['Sprinklers']);
  expect(names(typesToCreate(TYPES, '1201'))).toEqual(['Other', 'Sprinklers']);
  expect(names(typesToCreate(TYPES, '9'))).toEqual(['Other']);
});

test.each([
  ['2', '1201', 'isCreated', ['Ann']],
  ['2', '1201', 'isRestored', ['Ann', 'Ben']],
  ['2', '1201', 'isExtended', []],
  ['1', '1201', 'isCreated', []],
  ['2', '1202', 'isCreated', []],
] as const)('Of type %s in building %s, %s: %j are told', (typeId, buildingId, event, told) => {
  const contacts = contactsFor(TYPES, { buildingId, typeId }, event);
  expect(contacts!.map(({ name }) => name)).toEqual(told);
});

test.each([
  { notificationProfileData: null },
  { notificationProfileData: [] },
  { bldgData: undefined },
  { bldgData: 7 },
])('With %j all types are offered, and who has to be told is not known', (odd) => {
  const known = decodeTypes({ ...SENT, ...odd });
  expect(typesToCreate(known, '1201')).toHaveLength(3);
  const told = ['1', '2'].map((typeId) =>
    contactsFor(known, { buildingId: '1201', typeId }, 'isCreated'),
  );
  expect(told).toEqual([[], undefined]);
});

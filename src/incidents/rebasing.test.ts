import { expect, test } from 'vitest';
import { decodeIncident } from './incident.ts';
import { mergeDetails, FULL_PARAMETERS } from './rebasing.ts';

const detailsOf = (fields: object, told = {}) =>
  FULL_PARAMETERS['doSaveIncident']!(decodeIncident(fields), told)!;

test.each([
  ['stays where the office has changed it', 'Theft', undefined],
  ['is told as ever where it is the same', 'Fire', 7],
])('the type of an incident %s', (_, typeNow, number) => {
  const before = detailsOf({ incidentType: 'Fire', floor: '2' });
  const now = detailsOf({ incidentType: typeNow, floor: '3' });
  const told = { id_issue: 7, qormlf: '2', FV_OFFICER: 'Ann' };
  const merged = mergeDetails(now, before, told);
  expect(merged['id_issue']).toBe(number);
  expect(merged).toMatchObject({ qormlf: '3', FV_OFFICER: 'Ann' });
  expect(merged).not.toHaveProperty('type');
});

import { expect, test } from 'vitest';
import { decodeWrite, encodeWrite } from './older.ts';
import { onlyAdds, outdatedParts, touchesKind } from './touched-parts.ts';

test.each([
  ['submitAddImpairmentComment', 'comment'],
  ['submitAddCoding', 'coding'],
] as const)('%s of an older version is found among others of its kind', (fsbmt, kind) => {
  const write = decodeWrite({ servlet: 'OBMB', parameters: { fsbmt } });
  expect([touchesKind(kind, write), onlyAdds(write)]).toEqual([true, true]);
});

test('an impairment restored with an earlier release outdates the same as with this one', () => {
  const restoring = { about: 'impairment_7_5', parameters: { fsbmt: 'resolveImpairment' } };
  const [earlier, now] = ['state', 'end'].map((tells) => decodeWrite({ ...restoring, tells }));
  expect(outdatedParts(now!, earlier!)).toEqual(['end']);
  expect(outdatedParts(earlier!, now!)).toEqual(['end']);
});

test('a change is stored under the names that earlier releases know, so that a phone can go back to one', () => {
  const stored = {
    module_name: 'workorders',
    tells: ['details', 'another photo'],
    countsOn: ['labor'],
    entered: [['DETAILS', 'Leak']],
    about: 'wo_7_VANTRO1',
    wasAbout: 'wo_7_VANTRO0',
    creates: 'VANTRO1',
    namedIn: ['insp_7_12'],
    called: 'Leak',
    before: { prm_details: 'Lea', before: '1' },
    after: { prm_details: 'Leak' },
    servlet: 'OBMB',
    parameters: { fsbmt: 'submitSaveDetails', tells: 'a', about: 'b', before: 'c', touches: 'd' },
  };
  const write = decodeWrite(stored);
  expect(write).toMatchObject({
    touches: stored.tells,
    recordKey: stored.about,
    base: stored.before,
    parameters: stored.parameters,
  });
  expect(JSON.stringify(encodeWrite(write))).toBe(JSON.stringify(stored));
});

import { expect, test } from 'vitest';
import { decodeSection } from '../../inspection.ts';
import { groupsOf } from './section-groups.ts';

test('sections stand under their floor, wherever in the list they are, and two of one name are two', () => {
  const sections = [
    {
      sectionId: 1,
      section: 'Lobby',
      parentSectionId: 10,
      parentSection: '1',
      sectionComplete: 'true',
    },
    { sectionId: 2, section: 'Lobby', parentSectionId: 20, parentSection: '2' },
    { sectionId: 3, section: 'Lobby', parentSectionId: 10, parentSection: '1' },
  ].map(decodeSection);
  expect(groupsOf(sections)).toMatchObject([
    { name: '1', complete: 1, sections: [{ sectionId: '1' }, { sectionId: '3' }] },
    { name: '2', complete: 0, sections: [{ sectionId: '2' }] },
  ]);
});

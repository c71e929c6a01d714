import { expect, test } from 'vitest';
import { encode } from '../../core/requests/builders.ts';
import type { FilterName } from './filters.ts';
import { LISTS, type TaskListName } from './lists.ts';

/** The server takes each of these words literally. */
test.each<[TaskListName, Partial<Record<FilterName, string>>, string]>([
  ['mine', { buildingId: '12', suiteId: '7' }, 'subTT=TaskList&qt=qtmy&id_site=12&srchlocid=7'],
  ['mine', { equipmentCategoryTypesId: '3' }, 'subTT=TaskList&qt=qtmy&id_site=0&srcheqcatid=3'],
  ['critical', {}, 'QORSrch=searching...&subTT=TaskList&qt=qtc'],
  ['critical', { buildingId: '12' }, 'subTT=TaskList&qt=qtc&id_site=12'],
  ['overdue', { buildingId: '12' }, 'subTT=TaskList&qt=qtopm&id_site=12'],
  ['building', {}, 'subTT=TaskList&qt=qtbb&id_site=0'],
  ['assignee', {}, 'subTT=TaskList&qt=qtba&id_site=0'],
  ['assignee', { buildingId: '12' }, 'subTT=TaskList&qt=qtba&id_site=12'],
  ['assignee', { assigneeId: '9' }, 'subTT=TaskList&qt=qtba&srchAssignee=9'],
  [
    'assignee',
    { buildingId: '12', assigneeId: '9' },
    'subTT=TaskList&qt=qtba&srchAssignee=9&id_site=12',
  ],
])('The list "%s" of %j is asked for by %s', (list, ids, words) => {
  const chosen = Object.fromEntries(Object.entries(ids).map(([name, id]) => [name, { id, name }]));
  expect(encode(LISTS[list].parameters(chosen, ''))).toBe(words);
});

test('equipment made on this phone is asked for by its placeholder', () => {
  const one = { name: 'equip_id', objectType: 'EQUIPMENT', externalMapping: 'VANTROEQID1x2' };
  expect(LISTS.equipment.parameters({}, 'VANTROEQID1x2')).toEqual({
    subTT: 'getPMTasksByEquipmentId',
    extMappingJSON: JSON.stringify([one]),
  });
});

import { expect, test } from 'vitest';
import { subjectOf } from '../core/queue/subject.ts';
import type { QueuedWrite } from '../core/queue/write.ts';
import { sayChange } from './say-change.ts';

const MADE_HERE = { extMappingJSON: '[]' };

test.each<[string, string, QueuedWrite['parameters'], string]>([
  ['UpdateWO', 'submitArrival', { sr: 17 }, 'Arrival for work order 17'],
  // With a quick reply to choose from, a comment that nobody wrote is a blank.
  ['UpdateWO', 'submitEndHold', { sr: 17, comment: ' ' }, 'End of hold for work order 17'],
  ['UpdatePM', 'submitSaveSteps', { sr: 17 }, 'Steps for PM task 17'],
  ['UpdatePM', 'deleteEquip', MADE_HERE, 'Deleted equipment'],
  [
    'UpdatePM',
    'parseUnscheduledByEquipment',
    MADE_HERE,
    'New task for the equipment record made on this phone',
  ],
  ['UpdateImpairment', 'extendImpairent', { comment: 'From mobile.' }, 'Extension'],
  ['TenantCenter', 'doAddTenantNote', { histnote: 'Call' }, 'Note about a tenant “Call”'],
  ['UpdateTimeCardData', 'addTimeCardHours', { labor_date: '03/04/2024' }, 'Hours for 03/04/2024'],
])('%s %s is called what the user has done', (subTT, fsbmt, parameters, words) => {
  const write: QueuedWrite = { servlet: 'OBMB', module_name: 'global', touches: [], parameters };
  const full = { ...write, parameters: { ...parameters, subTT, fsbmt } };
  const info = { reqId: '1', fTime: 0, reqStatus: '', url: '', subTT, fsbmt, write };
  expect(sayChange({ ...info, subject: subjectOf(full) })).toBe(words);
});

test('a new record goes by no number of the one that it came of', () => {
  const parameters = { subTT: 'UpdatePM', fsbmt: 'submitAddUnscheduled', sr: 17 };
  expect(subjectOf({ parameters, creates: 'VANTRO1' })).toBe('PM task');
});

test('a person goes by their name, and a record whose number is shown nowhere by what people call it', () => {
  const write: QueuedWrite = {
    servlet: 'OBMB',
    module_name: 'incidents',
    touches: 'person 3',
    parameters: { subTT: 'UpdateInc', fsbmt: 'updatePersons', sr: 48465 },
    displayName: 'Theft, Floor 2',
    formValues: [['NAME', 'Ann Hale']],
  };
  const info = { subTT: 'UpdateInc', fsbmt: 'updatePersons', write, subject: subjectOf(write) };
  expect(sayChange(info)).toBe('Person “Ann Hale” for incident “Theft, Floor 2”');
});

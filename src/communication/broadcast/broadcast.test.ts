import { expect, test } from 'vitest';
import { STRINGS } from '../../core/strings/strings.ts';
import { chooseBuilding, chooseTemplate, formOf, UNTOUCHED, type Broadcast } from './broadcast.ts';
import { faultIn, parametersOf } from './call.ts';
import type { Offer } from './offer.ts';

const BUILDINGS = [{ buildingId: '40', buildingName: 'Tower 40' }];
const DRILL = { name: 'Drill', subject: 'Drill', message: 'Leave', prompts: ['Out', ' '] };
const OFFER: Offer = {
  groups: [{ id: '7', name: 'Tenants' }],
  templates: [DRILL],
  hasTelephone: true,
  missing: 0,
};
const WITHOUT = { ...OFFER, hasTelephone: false };
const READY = { ...UNTOUCHED, building: '40', group: '7', subject: 'Noon', message: 'No water' };

const form = (entered: Partial<Broadcast> = {}, offer?: Offer) =>
  formOf({ ...READY, ...entered }, BUILDINGS, offer ?? OFFER);

test.each<[string, Partial<Broadcast>, Offer, string | undefined]>([
  ['all that it needs', {}, OFFER, undefined],
  ['no building', { building: '' }, OFFER, STRINGS.SELECT_BUILDING],
  ['a building that the user no longer has', { building: '41' }, OFFER, STRINGS.SELECT_BUILDING],
  ['no group', { group: '' }, OFFER, STRINGS.SELECT_GROUP],
  ['a group that is gone', {}, { ...OFFER, groups: [] }, STRINGS.SELECT_GROUP],
  ['addresses in place of a group', { group: '', addresses: ['ann@x.example'] }, OFFER, undefined],
  ['no way to people', { byEmail: false, isTracked: true }, OFFER, STRINGS.SELECT_DELIVERY_OPT],
  ['the telephone alone', { byEmail: false, byPhone: true }, OFFER, undefined],
  [
    'the telephone where there is no service',
    { byEmail: false, byPhone: true },
    WITHOUT,
    STRINGS.SELECT_DELIVERY_OPT,
  ],
  ['a blank subject', { subject: ' ' }, OFFER, STRINGS.PROVIDE_SUBJ],
  ['a blank message', { message: '\n' }, OFFER, STRINGS.PROVIDE_MSG],
])('A message with %s', (_, entered, offer, fault) => {
  expect(faultIn(form(entered, offer))?.text).toBe(fault);
});

test('A message goes to whom the screen names, in the words that stand there', () => {
  const entered = {
    addresses: ['ann@x.example', "o'neil@x.example"],
    subject: ' 5 < 6 & “7” ',
    byPhone: true,
    prompts: ['Out ', '', ' Help'],
  };
  expect(parametersOf(form(entered))).toMatchObject({
    id_site: '40',
    group: '7',
    bcXRecips: "ann@x.example,o'neil@x.example",
    bcsubj: ' 5 < 6 & “7” ',
    phone: '1',
    isEmergency: '1',
    r1: 'Out',
    r2: 'Help',
    r3: '',
    r5: '',
    numNewAttach: 0,
  });
  expect(parametersOf(form(entered, WITHOUT))).toMatchObject({
    phone: '',
    isEmergency: '',
    r1: '',
  });
});

test('A template brings its answers only where people can give them', () => {
  const { subject, message } = DRILL;
  const templateWords = { subject, message };
  const words = { template: 'Drill', templateWords, ...templateWords };
  expect(chooseTemplate(form(), DRILL)).toEqual({ ...words, prompts: ['Out'], isTracked: true });
  expect(chooseTemplate(form({}, WITHOUT), DRILL)).toEqual({ ...words, prompts: [] });
});

test('The words of a template go with its building, those of the user stay', () => {
  const withoutWords = { subject: '', message: '' };
  expect(chooseBuilding(form({ template: 'Drill' }), '41')).toMatchObject(withoutWords);
  // The template's building may not be read yet, or the user may have chosen none in between.
  const unread = formOf({ ...READY, template: 'Drill' }, BUILDINGS);
  const between = { ...READY, template: 'Drill', ...chooseBuilding(unread, '') };
  expect(between.subject).toBe('Noon');
  expect(chooseBuilding(formOf(between, BUILDINGS), '41')).toMatchObject(withoutWords);
  const drill = { ...READY, ...chooseTemplate(form(), DRILL), template: '' };
  for (const [own, left] of [
    [{ subject: 'Noon' }, { subject: 'Noon', message: '' }],
    [{ message: 'No water' }, { subject: '', message: 'No water' }],
    [
      { subject: 'Noon', message: 'No water' },
      { subject: 'Noon', message: 'No water' },
    ],
  ]) {
    const entered = { ...drill, ...own };
    expect({ ...entered, ...chooseBuilding(form(entered), '41') }).toMatchObject({
      ...left,
      prompts: ['Out'],
    });
  }
  // The row for no template was chosen all the time.
  expect(chooseTemplate(form(), undefined)).toEqual({});
});

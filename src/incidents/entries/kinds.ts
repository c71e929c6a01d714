/**
 * The kinds of entries of an incident: persons, autos and items. They are entered and stored in the same way;
 * this table has the differences. Fields have the server's names.
 */
import type { ChangeParameters } from '../../core/queue/write.ts';
import { getPMO } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { canBeChosen } from '../../core/text/decode.ts';
import type { newPlaceholder } from '../../records/reference.ts';
import type { Field } from '../fields.ts';
import type { Entry } from '../incident.ts';

export interface EntryKind {
  /** The incident's field that has them. */
  readonly list: 'persons' | 'autos' | 'items';
  /** The flag of the types whose incidents have such a list. */
  readonly shownBy: 'isShowPersons' | 'isShowAutosItems';
  readonly heading: string;
  /** The word for an entry, which is also part of element ids. */
  readonly name: 'Person' | 'Auto' | 'Item';
  /** What a change of an entry touches. */
  readonly part: 'person' | 'auto' | 'item';
  /** The id of their list on the incident's screen. */
  readonly rows: string;
  readonly page: 'pagePersons' | 'pageAutos' | 'pageItems';
  readonly fields: () => readonly Field[];
  /** The name by which people know an entry. */
  readonly nameOf: (entry: Entry) => string;
  /** The word for an entry in the history. */
  readonly historyName: string;
  readonly askDelete: string;

  /** The server's name for the id of an entry. */
  readonly idName: string;
  readonly objectType: string;
  readonly marker: Parameters<typeof newPlaceholder>[0];
  readonly save: ChangeParameters;
  readonly remove: Pick<ChangeParameters, 'fsbmt'> & {
    readonly idName: string;
    readonly pending: string;
  };
}

const GENDERS = [
  { id: '', name: '-- Select --' },
  { id: 'M', name: 'Male' },
  { id: 'F', name: 'Female' },
];

const line = (
  name: string,
  id: string,
  label: string,
  longest: number,
  tooLong: string,
  more: Partial<Field> = {},
): Field => ({ name, id, label, longest, tooLong, ...more });

export const PERSONS: EntryKind = {
  list: 'persons',
  shownBy: 'isShowPersons',
  heading: 'Persons',
  name: 'Person',
  part: 'person',
  rows: 'tblIncPerson',
  page: 'pagePersons',
  fields: () => [
    line('FV_P_NAME', 'txtPersonName', 'NAME', 100, STRINGS.NAME_TOO_LONG, {
      missing: STRINGS.NAME_REQUIRED,
    }),
    {
      name: 'FV_P_TYPE',
      id: 'ddPersonType',
      label: 'TYPE',
      kind: 'list',
      rows: getPMO().personIncidentTypes,
      // Not required if the organization has no types.
      ...(getPMO().personIncidentTypes.some(canBeChosen) && { missing: STRINGS.TYPE_REQUIRED }),
    },
    { name: 'FV_P_GENDER', id: 'ddPersonGender', label: 'GENDER', kind: 'list', rows: GENDERS },
    { name: 'FV_P_DOB', id: 'txtPersonDOB', label: 'DATE OF BIRTH', kind: 'date' },
    line('FV_P_PHONE', 'txtPersonPhone', 'PHONE', 20, STRINGS.PHONE_TOO_LONG, {
      kind: 'phone',
      noNumber: STRINGS.ENTER_VALID_PHONE,
    }),
    line('FV_P_ADDR', 'txtPersonAdr', 'ADDRESS', 100, STRINGS.ADDRESS_TOO_LONG),
    line('FV_P_CITY', 'txtPersonCity', 'CITY', 20, STRINGS.CITY_TOO_LONG),
    line('FV_P_STATE', 'txtPersonState', 'STATE', 2, STRINGS.STATE_TOO_LONG),
    line('FV_P_ZIP', 'txtPersonZip', 'ZIP', 10, STRINGS.ZIP_TOO_LONG),
    line('FV_P_EMPLOYER', 'txtPersonEmp', 'EMPLOYER', 100, STRINGS.EMPLOYER_TOO_LONG),
    line('FV_P_ID_NUMBER', 'txtPersonID', 'ID', 40, STRINGS.PID_TOO_LONG),
    line('FV_P_HAIR', 'txtPersonHair', 'HAIR', 20, STRINGS.HAIR_TOO_LONG),
    line('FV_P_EYES', 'txtPersonEyes', 'EYES', 20, STRINGS.EYES_TOO_LONG),
    line('FV_P_HEIGHT', 'txtPersonHeight', 'HEIGHT', 20, STRINGS.HEIGHT_TOO_LONG),
    line('FV_P_WEIGHT', 'txtPersonWeight', 'WEIGHT', 20, STRINGS.WEIGHT_TOO_LONG),
    line('FV_P_RACE', 'txtPersonRace', 'RACE', 20, STRINGS.RACE_TOO_LONG),
    line('FV_P_COMPLEXION', 'txtPersonCmp', 'COMPLEXION', 20, STRINGS.COMPLEXION_TOO_LONG),
    line('FV_P_SCARES', 'txtPersonDF', 'DISTINGUISHING FEATURES', 20, STRINGS.DIST_TOO_LONG),
    line('FV_P_SHOES', 'txtPersonShoes', 'SHOES', 20, STRINGS.SHOES_TOO_LONG),
    line('FV_P_SHIRT', 'txtPersonShirt', 'SHIRT', 20, STRINGS.SHIRT_TOO_LONG),
    line('FV_P_COAT', 'txtPersonCoat', 'COAT', 20, STRINGS.COAT_TOO_LONG),
    line('FV_P_DESC', 'txtPersonNotes', 'NOTES', 4000, STRINGS.NOTES_TOO_LONG, { kind: 'text' }),
  ],
  nameOf: (person) => person['FV_P_NAME'] ?? '',
  historyName: 'party',
  askDelete: STRINGS.DELETE_PERSON,
  idName: 'person_id',
  objectType: 'PERSON',
  marker: 'VANTROIDENTPID',
  save: { fsbmt: 'updatePersons' },
  remove: { fsbmt: 'deletePersons', idName: 'dperson_id[]', pending: 'Deleted 1 part(y/ies)' },
};

const REMOVE_THING: EntryKind['remove'] = {
  fsbmt: 'deleteAutoItem',
  idName: 'dipiid[]',
  pending: 'Deleted 1 item/autos',
};

export const AUTOS: EntryKind = {
  list: 'autos',
  shownBy: 'isShowAutosItems',
  heading: 'Autos',
  name: 'Auto',
  part: 'auto',
  rows: 'tblIncAutos',
  page: 'pageAutos',
  fields: () => [
    // There is no text of its own for a make that is too long.
    line('FV_VEHICLE_MAKE', 'txtAutoMake', 'MAKE', 100, STRINGS.NAME_TOO_LONG, {
      missing: STRINGS.MAKE_REQUIRED,
    }),
    line('FV_VEHICLE_TYPE', 'txtAutoModel', 'MODEL', 50, STRINGS.MODEL_TOO_LONG, {
      missing: STRINGS.MODEL_REQUIRED,
    }),
    line('FV_VEHICLE_COLOR', 'txtAutoColor', 'COLOR', 50, STRINGS.COLOR_TOO_LONG),
    line('FV_VEHICLE_YEAR', 'txtAutoYear', 'YEAR', 4, STRINGS.YEAR_TOO_LONG, {
      kind: 'number',
      noNumber: STRINGS.ENTED_VALID_YEAR,
    }),
    line('FV_VEHICLE_STATE', 'txtAutoState', 'STATE', 50, STRINGS.STATE_TOO_LONG),
    line('FV_VEHICLE_PLATE', 'txtAutoPlate', 'PLATE', 50, STRINGS.PLATE_TOO_LONG),
    { name: 'FV_VEHICLE_EXP_DATE', id: 'txtAutoExpDate', label: 'EXPIRATION DATE', kind: 'date' },
  ],
  nameOf: (auto) => `${auto['FV_VEHICLE_MAKE'] ?? ''} ${auto['FV_VEHICLE_TYPE'] ?? ''}`,
  historyName: 'auto',
  askDelete: STRINGS.DELETE_AUTO,
  idName: 'ipiid',
  objectType: 'AUTO',
  marker: 'VANTROIDENTAID',
  save: { fsbmt: 'updateAutoItems', ipityp: 'auto' },
  remove: REMOVE_THING,
};

export const ITEMS: EntryKind = {
  list: 'items',
  shownBy: 'isShowAutosItems',
  heading: 'Items',
  name: 'Item',
  part: 'item',
  rows: 'tblIncItems',
  page: 'pageItems',
  fields: () => [
    line('FV_ITEM_NAME', 'txtItemName', 'NAME', 50, STRINGS.NAME_TOO_LONG, {
      missing: STRINGS.NAME_REQUIRED,
    }),
    line('FV_ITEM_SERIAL', 'txtItemSNum', 'SERIAL NUMBER', 50, STRINGS.SN_TOO_LONG),
    line('FV_ITEM_EST_AMOUNT', 'txtItemEstVal', 'ESTIMATED VALUE', 50, STRINGS.EST_VALUE_TOO_LONG, {
      kind: 'number',
      noNumber: STRINGS.ENTER_VALID_EST_VALUE,
    }),
    line('FV_ITEM_DESCRIPTION', 'txtItemDesc', 'DESCRIPTION', 100, STRINGS.DESC_TOO_LONG, {
      kind: 'text',
    }),
  ],
  nameOf: (item) => item['FV_ITEM_NAME'] ?? '',
  historyName: 'item',
  askDelete: STRINGS.DELETE_ITEM,
  idName: 'ipiid',
  objectType: 'ITEM',
  marker: 'VANTROIDENTIID',
  save: { fsbmt: 'updateAutoItems', ipityp: 'item' },
  remove: REMOVE_THING,
};

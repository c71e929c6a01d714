/** The organization's own fields for its life-safety equipment: one of every kind. */
import { EQUIPMENT_CATEGORIES } from './equipment.ts';

/**
 * Flags and limits are booleans and numbers here; sectionsWith turns them into strings. A missing
 * flag is sent as 'false', a missing limit as ''.
 */
interface Field {
  readonly id: string;
  readonly label: string;
  readonly widgetType: string;
  readonly required?: boolean;
  readonly readOnly?: boolean;
  readonly maxCharacters?: number;
  readonly minNumeric?: number;
  readonly maxNumeric?: number;
  readonly options?: readonly string[];
  readonly value?: string;
}

/**
 * The order of the keys decides the section ids: 'Fire Code' becomes sec1 and 'Access' sec2. Field
 * ids must differ across both sections, because entered values are looked up by field id alone.
 */
const FIELDS: Readonly<Record<string, readonly Field[]>> = {
  'Fire Code': [
    { id: 'udf_301', label: 'Permit Number', widgetType: 'Text', readOnly: true, value: 'FP-2207' },
    { id: 'udf_302', label: 'Inspector', widgetType: 'Text', required: true, maxCharacters: 40 },
    { id: 'udf_303', label: 'Last Flow Test', widgetType: 'Date' },
    {
      id: 'udf_304',
      label: 'Rated Flow (gpm)',
      widgetType: 'Numeric',
      required: true,
      minNumeric: 250,
      maxNumeric: 5000,
    },
    {
      id: 'udf_305',
      label: 'Driver',
      widgetType: 'Select',
      options: ['-- Select --', 'Electric', 'Diesel'],
    },
  ],
  Access: [
    {
      id: 'udf_306',
      label: 'Keys Needed',
      widgetType: 'MultiSelect',
      options: ['Plant room', 'Valve cabinet', 'Alarm panel'],
    },
    { id: 'udf_307', label: 'Monitored Off Site', widgetType: 'Checkbox' },
    {
      id: 'udf_308',
      label: 'Escort',
      widgetType: 'Radio',
      options: ['Not needed', 'Security', 'Engineer'],
    },
    { id: 'udf_309', label: 'How to Get There', widgetType: 'TextArea', maxCharacters: 400 },
  ],
};

const LAYOUT_ID = 41;
/**
 * Looked up once, when the module loads. The category is the third of KINDS, so its id is 72. If
 * it were renamed there, this would be undefined and reading its id would throw.
 */
const LAYOUT_CATEGORY = EQUIPMENT_CATEGORIES.find(({ name }) => name === 'Life Safety')!;

/** The sections as they are sent, with what is entered in them. */
function sectionsWith(entered: ReadonlyMap<string, string>): object[] {
  // The strings come after the spread of the field, so they replace its raw values. An option's id
  // ends in its position: 'Electric' in udf_305 is udf_305_1. An entered empty string is kept,
  // since ?? falls back to the preset only where nothing was entered.
  return Object.entries(FIELDS).map(([name, fields], index) => ({
    id: `sec${index + 1}`,
    name,
    udfs: fields.map(({ options = [], value = '', ...field }) => ({
      ...field,
      required: String(field.required ?? false),
      readOnly: String(field.readOnly ?? false),
      maxCharacters: String(field.maxCharacters ?? ''),
      minNumeric: String(field.minNumeric ?? ''),
      maxNumeric: String(field.maxNumeric ?? ''),
      pairValues: options.map((option, place) => ({ id: `${field.id}_${place}`, name: option })),
      value: entered.get(field.id) ?? value,
    })),
  }));
}

export function listLayouts(): object {
  const sections = sectionsWith(new Map());
  return { layoutData: [{ id: LAYOUT_ID, categories: [LAYOUT_CATEGORY.id], sections }] };
}

/** The layout in a record of equipment. A ticked box arrives as "on", and is sent back as "true". */
export function layoutOf(categoryId: number, entered: ReadonlyMap<string, string>): object {
  if (categoryId !== LAYOUT_CATEGORY.id) return { isDefaultLayout: true, layoutId: 0 };
  // Builds a new map, so the one kept with the machine still holds "on".
  const values = new Map([...entered].map(([id, value]) => [id, value === 'on' ? 'true' : value]));
  return { isDefaultLayout: false, layoutId: LAYOUT_ID, layoutSections: sectionsWith(values) };
}

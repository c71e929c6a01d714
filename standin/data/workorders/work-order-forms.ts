/** Short forms that the organization attaches to work orders of some types, with every kind of field. */
export interface WorkOrderForm {
  /** When it is filled in: at any time, or before the work ends. */
  readonly onStatus: 'new' | 'close' | 'complete';
  readonly questions: readonly FormField[];
}

/**
 * Which optional members are set goes with `inputType`: a Select List brings `listValues`, a
 * Hidden field its `savedValue`. The Text entry in COMFORT has no `fieldName`, as it is a line to
 * read and takes no answer.
 */
interface FormField {
  readonly inputType: string;
  readonly label: string;
  readonly fieldName?: string;
  readonly isRequired?: boolean;
  readonly savedValue?: string;
  readonly maxLength?: number;
  readonly listValues?: readonly string[];
  readonly valueType?: string;
  /**
   * Both bounds in one string with ' to ' between them, such as '40 to 110'.
   */
  readonly rangeValues?: string;
}

/**
 * Both comfort complaints below share this one object, so an edit here shows in the two of them.
 */
const COMFORT: WorkOrderForm = {
  onStatus: 'new',
  questions: [
    { inputType: 'Text', label: 'Measure in the middle of the room, five feet above the floor.' },
    {
      inputType: 'Numeric',
      label: 'Room temperature (°F)',
      fieldName: 'frm_temperature',
      isRequired: true,
      valueType: 'Number',
      rangeValues: '40 to 110',
    },
    {
      inputType: 'Select List',
      label: 'Air filter',
      fieldName: 'frm_filter',
      listValues: ['Clean', 'Replaced', 'Has to be replaced'],
    },
    { inputType: 'Text Area', label: 'Remarks', fieldName: 'frm_remarks', maxLength: 300 },
    { inputType: 'Hidden', label: 'Version', fieldName: 'frm_version', savedValue: '3' },
  ],
};

/**
 * The keys have to match the names of the issue types letter for letter, because makeWorkOrder
 * looks a form up by `issueType.name`.
 */
const FORMS: Readonly<Record<string, WorkOrderForm>> = {
  'Too Hot': COMFORT,
  'Too Cold': COMFORT,
  'Exit Sign or Extinguisher': {
    onStatus: 'close',
    questions: [
      {
        inputType: 'Text Input',
        label: 'Serial number',
        fieldName: 'frm_serial',
        isRequired: true,
      },
    ],
  },
  'Lights Out': {
    onStatus: 'complete',
    questions: [
      {
        inputType: 'Meter',
        label: 'Lamps replaced',
        fieldName: 'frm_lamps',
        isRequired: true,
        valueType: 'Number',
        rangeValues: '0 to 500',
      },
    ],
  },
};

export function formFor(issueType: string): WorkOrderForm | undefined {
  // An issue type without an entry gives undefined, and its work order then carries no form.
  return FORMS[issueType];
}

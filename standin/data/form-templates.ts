/** What the organization asks about some of its issues and incidents, with every kind of answer. */
import { INCIDENT_TYPES } from './incidents.ts';
import { ISSUE_TYPES } from './workorders/issue-types.ts';

export interface FormTemplate {
  readonly id: number;
  /**
   * Starts as the time given to makeFormTemplates, so it is the same for all templates made
   * together.
   */
  code: number;
  /** The types of issues or incidents that it belongs to. */
  readonly typeIds: readonly number[];
  /** When it is asked: as soon as the type is chosen, or before the work ends. */
  onStatus: 'New' | 'Closed' | 'Completed';
  readonly note: string;
  /**
   * The list can be replaced as a whole, but not changed in place: makeFormTemplates copies only
   * the outer object, so the first list is the one in TEMPLATES.
   */
  questions: readonly FormQuestion[];
}

export interface FormQuestion {
  readonly inputType:
    | 'singleLineResponse'
    | 'textareaResponse'
    | 'numericResponse'
    | 'singleAnswerDropdown'
    | 'singleAnswerRadio'
    | 'multipleAnswerCheckbox';
  readonly text: string;
  readonly isRequired?: true;
  readonly defaultAnswer?: string;
  readonly maxChars?: number;
  readonly minNum?: number;
  readonly maxNum?: number;
  readonly choices?: readonly string[];
}

/**
 * Turns names into ids, in the order of ISSUE_TYPES and not that of the arguments. A name that
 * matches no issue type is dropped without an error, so a renamed type would quietly lose its
 * questions.
 */
const issues = (...names: readonly string[]) =>
  ISSUE_TYPES.filter(({ name }) => names.includes(name)).map(({ id }) => id);

/**
 * The typeIds are worked out once, when the module loads, from the lists of issue and incident
 * types. For the last template the types with isShowEmergency count, which are 21 and 24. The
 * choice 'Electronics, Cables' contains a comma, so answers joined with commas can't be told apart
 * by splitting at them.
 */
const TEMPLATES: readonly Omit<FormTemplate, 'id' | 'code'>[] = [
  {
    typeIds: issues('Leak', 'Clogged Drain or Toilet'),
    onStatus: 'New',
    note: '',
    questions: [
      {
        inputType: 'singleAnswerRadio',
        text: 'Is the water still running?',
        isRequired: true,
        choices: ['Yes', 'No'],
      },
      {
        inputType: 'singleAnswerDropdown',
        text: 'Where does it come from?',
        choices: ['Ceiling', 'Wall', 'Floor', 'Fixture'],
        defaultAnswer: 'Fixture',
      },
      {
        inputType: 'multipleAnswerCheckbox',
        text: 'What is wet?',
        choices: ['Carpet', 'Furniture', 'Electronics, Cables', 'Documents'],
      },
      { inputType: 'singleLineResponse', text: 'Who has the key to the suite?', maxChars: 40 },
    ],
  },
  {
    typeIds: issues('Elevator Out of Service'),
    onStatus: 'Closed',
    note: '',
    questions: [
      {
        inputType: 'numericResponse',
        text: 'How many minutes was the car out of service?',
        isRequired: true,
        minNum: 1,
        maxNum: 10_080,
      },
      { inputType: 'textareaResponse', text: 'What did the elevator company do?', maxChars: 500 },
    ],
  },
  {
    typeIds: issues('Alarm or Detector'),
    onStatus: 'Completed',
    note: '',
    questions: [
      {
        inputType: 'singleAnswerRadio',
        text: 'Is the panel back to normal?',
        isRequired: true,
        choices: ['Yes', 'No'],
      },
    ],
  },
  {
    typeIds: INCIDENT_TYPES.filter(({ isShowEmergency }) => isShowEmergency).map(({ id }) => id),
    onStatus: 'New',
    note: 'Call 911 first if anybody is hurt.',
    questions: [
      {
        inputType: 'multipleAnswerCheckbox',
        text: 'What was the ground like?',
        isRequired: true,
        choices: ['Dry', 'Wet', 'Icy', 'Uneven'],
      },
      { inputType: 'textareaResponse', text: 'What did witnesses see?' },
    ],
  },
];

/**
 * Ids follow the position in TEMPLATES, from 301 to 304. A new template belongs at the end if the
 * others are to keep theirs.
 */
const FIRST_TEMPLATE = 301;

export function makeFormTemplates(now: number): FormTemplate[] {
  // The id and code come from here because TEMPLATES leaves them out. Each call makes new outer
  // objects, so a change to code or onStatus in one result doesn't reach the next.
  return TEMPLATES.map((template, index) => ({
    ...template,
    id: FIRST_TEMPLATE + index,
    code: now,
  }));
}

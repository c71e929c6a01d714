/** What the organization looks at when it inspects its buildings. */

interface AskedChoice {
  readonly title: string;
  /** The question that follows this choice, to be answered in words. */
  readonly prompt?: string;
  readonly needsPhoto?: boolean;
  /** The client proposes a work order. */
  readonly needsWork?: boolean;
  /** The question doesn't apply. */
  readonly isNA?: boolean;
}

export interface AskedQuestion {
  readonly type:
    | 'singleLineResponse'
    | 'textareaResponse'
    | 'numericResponse'
    | 'multipleAnswerCheckbox'
    | 'singleAnswerDropdown'
    | 'singleAnswerRadio'
    | 'scanResponse'
    | 'photoResponse';
  readonly text: string;
  readonly isRequired?: boolean;
  readonly isPhotoRequired?: boolean;
  /** In characters. */
  readonly longest?: number;
  readonly least?: number;
  readonly most?: number;
  /**
   * An answer refers to its choices by index, so their order is part of their meaning: moving one
   * would change what a stored answer says.
   */
  readonly choices?: readonly AskedChoice[];
}

export interface InspectionTemplate {
  readonly id: number;
  readonly code: number;
  readonly name: string;
  readonly isTenantInspection: boolean;
  /** All its questions are asked about each suite of a building. */
  readonly isDynamic: boolean;
  /**
   * These questions are numbered before those of the sections, in one running count. In an
   * inspection with the id 5, the only header question is 500001 and the first of the sections
   * 500002.
   */
  readonly header: readonly AskedQuestion[];
  /**
   * In a dynamic template the names of the sections aren't used: askInEachSuite joins all their
   * questions and names each section after a suite.
   */
  readonly sections: Readonly<Record<string, readonly AskedQuestion[]>>;
}

/**
 * One list shared by all questions that passOrFail makes. Index 1 is 'Fail', which asks for words
 * and proposes a work order.
 */
const PASS_OR_FAIL: readonly AskedChoice[] = [
  { title: 'Pass' },
  { title: 'Fail', prompt: 'What is wrong?', needsWork: true },
  { title: 'N/A', isNA: true },
];

/**
 * Also used outside the templates: makeEquipmentInspection asks this about each machine, with the
 * name of its maintenance as the text. It returns a new object, so a caller can spread it and add
 * to it, as the carpet question does with isPhotoRequired.
 */
export const passOrFail = (text: string): AskedQuestion => ({
  type: 'singleAnswerRadio',
  text,
  isRequired: true,
  choices: PASS_OR_FAIL,
});

/**
 * The suite check spreads this and replaces only the text, so its question keeps the limit of 40
 * characters.
 */
const WEATHER: AskedQuestion = { type: 'singleLineResponse', text: 'Weather', longest: 40 };

/**
 * The order is a contract with makeInspections, which takes the templates by position: first the
 * walk, then the suite check, then the one for each suite. A new one has to go after these three.
 */
const TEMPLATES: readonly Omit<InspectionTemplate, 'id' | 'code'>[] = [
  {
    name: 'Monthly Fire Safety Walk',
    isTenantInspection: false,
    isDynamic: false,
    header: [WEATHER],
    sections: {
      Stairwells: [
        passOrFail('Doors close and latch'),
        passOrFail('Lights work'),
        {
          type: 'multipleAnswerCheckbox',
          text: 'What is stored here?',
          choices: [
            { title: 'Boxes' },
            { title: 'Furniture', needsPhoto: true },
            { title: 'Something else', prompt: 'What is it?' },
          ],
        },
      ],
      'Alarms & Extinguishers': [
        passOrFail('Panel shows no trouble'),
        {
          type: 'singleAnswerDropdown',
          text: 'Extinguishers',
          isRequired: true,
          choices: [
            { title: 'Charged and tagged' },
            { title: 'Tag is too old', needsWork: true },
            { title: 'Missing', prompt: 'Where?', needsWork: true },
          ],
        },
        {
          type: 'numericResponse',
          text: 'Pressure at the riser, in psi',
          isRequired: true,
          least: 20,
          most: 175,
        },
        { type: 'photoResponse', text: 'The panel as you leave it', isRequired: true },
        { type: 'scanResponse', text: 'Where the riser is' },
        { type: 'textareaResponse', text: 'Remarks', longest: 500 },
      ],
    },
  },
  {
    name: 'Suite Check at Move-Out',
    isTenantInspection: true,
    isDynamic: false,
    header: [{ ...WEATHER, text: 'Who was there?' }],
    sections: {
      Rooms: [
        passOrFail('Walls and ceiling'),
        { ...passOrFail('Carpet and floor'), isPhotoRequired: true },
        passOrFail('Blinds and windows'),
      ],
      Kitchen: [passOrFail('Sink and faucet'), passOrFail('Cupboards are empty')],
    },
  },
  {
    name: 'Quarterly Suite Walk',
    isTenantInspection: false,
    isDynamic: true,
    header: [WEATHER],
    sections: {
      '': [
        passOrFail('Door and lock'),
        passOrFail('Lights and switches'),
        { type: 'numericResponse', text: 'Temperature, in °F', least: 40, most: 100 },
        { type: 'scanResponse', text: 'Where you are' },
        { type: 'textareaResponse', text: 'Remarks', longest: 500 },
      ],
    },
  },
];

const FIRST_TEMPLATE = 401;

/**
 * Gives the ids 401 to 403 and the same code to each. Only the outer objects are new; the header
 * and sections are shared with TEMPLATES, and askFrom copies each question before it adds an id
 * and an answer.
 */
export function makeInspectionTemplates(now: number): InspectionTemplate[] {
  return TEMPLATES.map((template, index) => ({
    ...template,
    id: FIRST_TEMPLATE + index,
    code: now,
  }));
}

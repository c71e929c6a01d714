/** What the organization looks at when it inspects its buildings. */
export interface InspectionTemplate {
  readonly id: number;
  readonly code: number;
  readonly name: string;
  readonly isTenantInspection: boolean;
  /**
   * Maps the name of a section to its points to check, which are plain texts. The order in which
   * the sections are written is kept.
   */
  readonly sections: Readonly<Record<string, readonly string[]>>;
}

const TEMPLATES: readonly Omit<InspectionTemplate, 'id' | 'code'>[] = [
  {
    name: 'Monthly Fire Safety Walk',
    isTenantInspection: false,
    sections: {
      Stairwells: ['Doors close and latch', 'Lights work', 'Nothing is stored here'],
      'Alarms & Extinguishers': ['Panel shows no trouble', 'Extinguishers are charged and tagged'],
    },
  },
  {
    name: 'Suite Check at Move-Out',
    isTenantInspection: true,
    sections: {
      Rooms: ['Walls and ceiling', 'Carpet and floor', 'Blinds and windows'],
      Kitchen: ['Sink and faucet', 'Cupboards are empty'],
    },
  },
];

/**
 * The ids follow the order of TEMPLATES, so the walk is 401 and the suite check 402.
 */
const FIRST_TEMPLATE = 401;

export function makeInspectionTemplates(now: number): InspectionTemplate[] {
  // The copies are shallow: all results share the sections of TEMPLATES, which are readonly for
  // that reason.
  return TEMPLATES.map((template, index) => ({
    ...template,
    id: FIRST_TEMPLATE + index,
    code: now,
  }));
}

/** The machines of each building, and what is done to each kind of them. */
import type { Building, Equipment, MeterReading } from '../records.ts';

interface Care {
  readonly name: string;
  readonly note: string;
  readonly steps: readonly string[];
  /**
   * What is measured isn't known when the care is described, so value and location are left out. A
   * kind without readings, such as the doors, leaves out the whole list.
   */
  readonly readings?: readonly Omit<MeterReading, 'value' | 'location'>[];
  readonly partsAndTools?: readonly string[];
}

interface Kind {
  /**
   * Has to be different for each kind: careFor finds the care by this name and would return the
   * first of two that share it.
   */
  readonly category: string;
  readonly name: string;
  readonly make: string;
  readonly model: string;
  /** The common area where it stands. */
  readonly area: string;
  readonly isCritical?: boolean;
  readonly care: Care;
}

/**
 * The order matters. A machine's kind is its index modulo the length of this list, and the
 * category ids follow the positions, so a kind put in the middle changes the ids of those after it
 * and the kinds of machines already numbered.
 */
const KINDS: readonly Kind[] = [
  {
    category: 'Air Handling',
    name: 'Air Handler AHU-1',
    make: 'Borealis',
    model: 'BX 40',
    area: 'Roof',
    care: {
      name: 'Quarterly Filter Change',
      note: 'Lock out the fan before you open the housing.',
      steps: [
        'Switch off and lock out the supply fan.',
        'Take out the filters and check the frame for gaps.',
        'Fit new filters, arrows in the direction of the air.',
        'Check the belt for cracks and its tension.',
        'Start the fan and listen for unusual noise.',
      ],
      readings: [
        {
          id: 'Filter pressure drop',
          text: 'Pressure drop across the filters',
          units: 'in. w.c.',
          minValue: 0.1,
          maxValue: 1,
        },
        {
          id: 'Supply air',
          text: 'Supply air temperature',
          units: '°F',
          minValue: 50,
          maxValue: 70,
        },
      ],
      partsAndTools: ['8 filters 20 x 25 x 2', 'V-belt A42', 'Lockout kit'],
    },
  },
  {
    category: 'Heating',
    name: 'Boiler B-1',
    make: 'Hearthline',
    model: 'HW 900',
    area: 'Loading Dock',
    isCritical: true,
    care: {
      name: 'Monthly Boiler Check',
      note: 'The log book hangs beside the door.',
      steps: [
        'Check the flame and the burner for soot.',
        'Test the low-water cut-off.',
        'Lift the safety valve and see that it closes.',
      ],
      readings: [
        { id: 'Steam pressure', text: 'Pressure', units: 'psi', minValue: 10, maxValue: 100 },
        { id: 'Stack temperature', text: 'Stack temperature', units: '°F', maxValue: 450 },
        { id: 'Fuel meter', text: 'Fuel meter', hasLocation: true },
      ],
    },
  },
  {
    category: 'Life Safety',
    name: 'Fire Pump FP-1',
    make: 'Castellan',
    model: 'P 1500',
    area: 'Parking Garage',
    isCritical: true,
    care: {
      name: 'Weekly Churn Test',
      note: 'Tell the alarm company before you begin and when you are done.',
      steps: [
        'Put the system on test with the alarm company.',
        'Run the pump for ten minutes without flow.',
        'Check packing glands for a steady drip.',
        'Put the system back in service.',
      ],
      readings: [
        {
          id: 'Suction pressure',
          text: 'Suction pressure',
          units: 'psi',
          minValue: 20,
          maxValue: 80,
        },
        { id: 'Discharge pressure', text: 'Discharge pressure', units: 'psi', maxValue: 175 },
      ],
    },
  },
  {
    category: 'Doors',
    name: 'Entrance Doors',
    make: 'Portico',
    model: 'Slide 2',
    area: 'Main Lobby',
    care: {
      name: 'Semiannual Door Service',
      note: '',
      steps: [
        'Clean the tracks and the sensors.',
        'Check that the doors stop at an obstacle.',
        'Oil the rollers.',
      ],
      partsAndTools: ['Silicone spray', 'Soft brush'],
    },
  },
];

/**
 * Runs parallel to KINDS, one category for each kind at the same index: 70 is Air Handling and 73
 * is Doors. makeEquipment relies on this when it picks both with one index.
 */
export const EQUIPMENT_CATEGORIES = KINDS.map(({ category }, index) => ({
  id: 70 + index,
  name: category,
}));

export const EQUIPMENT_STATUSES = ['Operational', 'Out of Service', 'Retired'].map((name) => ({
  id: name,
  name,
}));

/**
 * The most machines a building can have before its ids run into those of the next building.
 * isFirstOfKind needs the same number to get the index back out of an id.
 */
const ROOM_FOR_EQUIPMENT = 100_000;
const A_YEAR = 365 * 24 * 60 * 60 * 1000;

/** Ids begin with the building's. After one of each kind come the second ones, and so on. */
export function makeEquipment(building: Building, count: number, now: number): Equipment[] {
  // The result depends only on the arguments, so the same building, count and time give the same
  // machines again, with fresh objects. A count of 0 gives an empty list.
  return Array.from({ length: count }, (_, index): Equipment => {
    const { name, make, model, area, isCritical = false } = KINDS[index % KINDS.length]!;
    // Counts the rounds through the kinds, starting at 1. With four kinds, indexes 0 to 3 are
    // round 1, and index 5 is the boiler of round 2.
    const number = Math.floor(index / KINDS.length) + 1;
    // Building 12 and index 5 give 1200005.
    const id = building.id * ROOM_FOR_EQUIPMENT + index;
    // From round 2 on, a trailing 1 is cut from the name and the round put in its place: 'Boiler
    // B-1' becomes 'Boiler B-', then 'Boiler B- 2', and the last replace closes the gap to 'Boiler
    // B-2'. 'Entrance Doors' has no 1 to cut and becomes 'Entrance Doors 2'. Rounds 4, 9, 14 and
    // so on are out of service, and rounds 3, 6, 9 and so on have no code. The suite is undefined
    // if the building has none with the name of the area.
    return {
      id,
      building,
      name: number === 1 ? name : `${name.replace(/1$/, '')} ${number}`.replace('- ', '-'),
      category: EQUIPMENT_CATEGORIES[index % KINDS.length]!,
      suite: building.suites.find((suite) => suite.name === area),
      location: '',
      isCritical,
      status: number % 5 === 4 ? 'Out of Service' : 'Operational',
      details: {
        make,
        model,
        serial: `${make.slice(0, 2).toUpperCase()}-${building.id}-${index + 1}`,
        qorseassettag: `A${building.id}-${index + 1}`,
        vndr: '',
        eqdealer: 'Pacific Supply',
        eqwebsite: '',
        purchased: '03/14/2019',
        eqwrnnty: '03/14/2029',
        eqnotes: index === 0 ? 'Key <b>M4</b> opens the plant room.' : '',
        eqhp: String(5 + (index % 4) * 5),
        eqvolts: '460',
        eqamps: '',
        eqrpm: '1750',
      },
      fields: new Map(),
      // The newest ones have no label yet.
      codes:
        number > 1 && number % 3 === 0
          ? []
          : [{ code: `EQ-${building.id}-${index + 1}`, by: 'Diane Whitaker', at: now - A_YEAR }],
      history: [{ details: 'Equipment record created', at: now - A_YEAR, by: 'Diane Whitaker' }],
      documents: [],
    };
  });
}

/** Most tasks are about the first machine of each kind. */
export const isFirstOfKind = ({ id }: Equipment) => id % ROOM_FOR_EQUIPMENT < KINDS.length;

/**
 * The category has to be one made from KINDS; with another name nothing is found and reading care
 * throws. The care is the shared object of the kind, not a copy.
 */
export function careFor({ category }: Pick<Equipment, 'category'>): Care {
  return KINDS.find((kind) => kind.category === category.name)!.care;
}

/** What people call about, by category, in the words in which they report it. */

export interface IssueType {
  /**
   * The category's number times 100, plus the place within the category, counted from 1: "Leak",
   * the first type of the second category, is 201.
   */
  readonly id: number;
  /**
   * The key in REPORTS, which is also what URGENT is compared with.
   */
  readonly name: string;
  readonly category: string;
  /**
   * The category's place in REPORTS, counted from 1: HVAC is 1 and General Maintenance is 8.
   */
  readonly categoryId: number;
  /** What can't wait: some requests of this type are critical. */
  readonly isUrgent: boolean;
  /**
   * Each type has at least one at present; an empty list would leave nothing to pick from.
   */
  readonly reports: readonly Report[];
}

/**
 * One pair of REPORTS with its two texts named, so that users of it need not know their order.
 */
interface Report {
  readonly details: string;
  /** Where in a suite it happens. */
  readonly location: string;
}

/**
 * Category, then type, then pairs of location and details. Ids come from the order of the keys, so
 * add new categories and types at the end: a category put before Plumbing would turn "Leak" from
 * 201 into 301. Keys that look like whole numbers would break this, as JavaScript lists those
 * first. Both halves of a pair are strings, so the compiler does not notice when they are swapped.
 * Spell a location as elsewhere, since each different spelling becomes another room in LOCATIONS.
 */
const REPORTS: Record<
  string,
  Record<string, readonly (readonly [location: string, details: string])[]>
> = {
  HVAC: {
    'Too Hot': [
      [
        'Open Office',
        'It is 79 degrees on the east side since this morning. The thermostat reads 72 and does not respond.',
      ],
      [
        'Conference Room',
        'Room heats up as soon as more than four people are in it. Board meeting here at 2 PM.',
      ],
    ],
    'Too Cold': [
      [
        'Open Office',
        'Cold air blows straight down on the desks by the window. Two people are working in coats.',
      ],
      [
        'Reception',
        'Reception is freezing whenever the lobby doors open. Please check the heater.',
      ],
    ],
    'Noise or Odor': [
      ['Server Room', 'The air handler above the rack squeals every few minutes, getting louder.'],
      ['Corridor', 'Burnt, dusty smell from the ceiling vent when the heat comes on.'],
    ],
  },
  Plumbing: {
    Leak: [
      [
        'Kitchen',
        'Water is dripping from under the sink. We put a bucket there, it fills in about an hour.',
      ],
      [
        'Copy Room',
        'Wet ceiling tile above the copier, it has started to sag. Copier is unplugged.',
      ],
      ['Restroom', 'Water on the floor around the second toilet, comes back after mopping.'],
    ],
    'Clogged Drain or Toilet': [
      [
        'Restroom',
        "Toilet in the women's restroom backs up when flushed. We taped the stall shut.",
      ],
      ['Kitchen', 'Sink drains very slowly and smells. Hot water did not help.'],
    ],
    'No Hot Water': [
      ['Kitchen', 'No hot water since Monday, only lukewarm after several minutes.'],
    ],
  },
  Electrical: {
    'Lights Out': [
      ['Open Office', 'Four ceiling lights are out in a row, the area is too dark to work in.'],
      ['Corridor', 'Light by the stairwell flickers all day.'],
    ],
    'Power Outlet': [
      [
        'Conference Room',
        'No power at the floor outlet under the table. Breaker in the closet looks fine.',
      ],
      [
        'Copy Room',
        'Outlet behind the printer sparked when we plugged it back in. Nobody is using it.',
      ],
    ],
  },
  'Doors & Locks': {
    'Door Will Not Close': [
      ['Reception', 'The glass door does not latch, it stays open a few inches after hours.'],
      ['Corridor', 'Fire door drags on the carpet and stops halfway.'],
    ],
    'Keys and Access Cards': [
      ['Reception', 'Please cut three copies of the suite key for new employees starting Monday.'],
      ['Reception', 'Access card reader blinks red for everyone since the power cut last night.'],
    ],
  },
  Elevators: {
    'Elevator Out of Service': [
      [
        'Elevator Lobby',
        'Car 2 stops between floors and then goes back to the lobby. Nobody inside.',
      ],
      ['Elevator Lobby', 'Doors of the freight elevator open and close but the car does not move.'],
    ],
  },
  Janitorial: {
    'Spill or Special Cleaning': [
      ['Kitchen', 'Coffee urn tipped over, the carpet in front of the kitchen is soaked.'],
      ['Conference Room', 'Please shampoo the carpet before the client visit on Friday.'],
    ],
    'Restroom Supplies': [['Restroom', 'Out of paper towels and soap on this floor.']],
  },
  'Life Safety': {
    'Alarm or Detector': [
      ['Corridor', 'Smoke detector chirps every minute, probably the battery.'],
      ['Server Room', 'Panel shows a trouble light for zone 4. No alarm, but it keeps beeping.'],
    ],
    'Exit Sign or Extinguisher': [['Corridor', 'Exit sign by the rear stairs is dark.']],
  },
  'General Maintenance': {
    'Ceiling, Wall or Floor': [
      ['Corridor', 'Carpet seam has come up in front of the suite, people trip over it.'],
      [
        'Open Office',
        'Ceiling tile fell down overnight, nobody was hurt. There is dust on two desks.',
      ],
    ],
    'Furniture and Hanging': [
      ['Conference Room', 'Please hang a 65 inch screen, the bracket is here. Studs are metal.'],
    ],
    'Pest Control': [['Kitchen', 'Ants along the window sill and in the cupboard next to it.']],
  },
};

/**
 * These have to match the type names in REPORTS letter by letter. They are plain strings, so after
 * renaming a type there, it would stop being urgent without any error. The category is not looked
 * at: a type of the same name in two categories would be urgent in both.
 */
const URGENT = [
  'Leak',
  'Power Outlet',
  'Door Will Not Close',
  'Elevator Out of Service',
  'Alarm or Detector',
];

/**
 * Flattens the nested table into one list, in the order of the table, once when the module loads.
 * "Keys and Access Cards", for example, is the second type of the fourth category: index 1 and
 * categoryIndex 3 give (3 + 1) * 100 + 1 + 1 = 402. Ids stay unique as long as a category has no
 * more than 100 types; the 101st would get the id of the first type in the next category. Each
 * pair is turned into an object here, and LOCATIONS below is collected from the result, so this
 * has to come first.
 */
export const ISSUE_TYPES: readonly IssueType[] = Object.entries(REPORTS).flatMap(
  ([category, types], categoryIndex) =>
    Object.entries(types).map(([name, reports], index) => ({
      id: (categoryIndex + 1) * 100 + index + 1,
      name,
      category,
      categoryId: categoryIndex + 1,
      isUrgent: URGENT.includes(name),
      reports: reports.map(([location, details]) => ({ location, details })),
    })),
);

/** The rooms that every suite has, so that each report has its place. */
export const LOCATIONS = [
  ...new Set(ISSUE_TYPES.flatMap(({ reports }) => reports.map(({ location }) => location))),
];

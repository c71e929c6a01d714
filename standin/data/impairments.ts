/** Systems of buildings that are out of service, and who has to be told of them. */
import type { Building, HistoryEntry, Named, Party } from './records.ts';

const HOUR = 60 * 60 * 1000;
const DAY = 24 * HOUR;

type ImpairmentStatus = 'Open' | 'Scheduled' | 'Overdue' | 'Extended' | 'Restored';
export const IMPAIRMENT_STATUSES: readonly ImpairmentStatus[] = [
  'Open',
  'Scheduled',
  'Overdue',
  'Extended',
  'Restored',
];

export interface Impairment {
  readonly id: number;
  /** The placeholder under which a phone created it. */
  readonly externalMapping?: string;
  code: number;
  readonly building: Building;
  readonly type: ImpairmentType;
  readonly system: string;
  readonly description: string;
  readonly startAt: number;
  /** In minutes. */
  duration: number;
  status: ImpairmentStatus;
  restoredAt: number | undefined;
  readonly assignee: Party;
  task: Named | undefined;
  readonly comments: HistoryEntry[];
  readonly history: HistoryEntry[];
}

interface ImpairmentType extends Named {
  /** 0 for one that nobody has to be told of. */
  readonly profileId: number;
}

const ENGINEER = 1;
const FIRE_WARDEN = 2;

/**
 * A profileId other than 0 has to match an id in PROFILES, and the type in each of the CASES has
 * to match an id here.
 */
export const IMPAIRMENT_TYPES: readonly ImpairmentType[] = [
  { id: 301, name: 'Other', profileId: 0 },
  { id: 302, name: 'Sprinkler System', profileId: 41 },
  { id: 303, name: 'Fire Alarm', profileId: 42 },
];

/** All buildings are in one group. */
export const GROUP = 7;
/**
 * The flags come both as booleans and as strings. A reader has to compare them with care, because
 * the string 'false' counts as true in a plain condition.
 */
export const PROFILES = [
  {
    id: 41,
    contacts: [
      { contactTypeId: ENGINEER, isCreated: true, isRestored: 'true', isExtended: 'false' },
      { contactTypeId: FIRE_WARDEN, isCreated: 'true', isRestored: false, isExtended: true },
    ],
  },
  {
    id: 42,
    contacts: [{ contactTypeId: FIRE_WARDEN, isCreated: true, isRestored: true, isExtended: true }],
  },
];

/** An engineer and a fire warden for each building. */
export function keyContactsOf({ id }: Building, people: readonly Party[]) {
  return [ENGINEER, FIRE_WARDEN].map((contactTypeId, place) => {
    // Picks people by the building's id, three places apart. With five people, building 12 gets
    // those at 2 and 0. With one or three people both contacts are the same person, and an empty
    // list throws.
    const { name, phone } = people[(id + place * 3) % people.length]!;
    // Building 12 has the contacts 120 and 121, so ids stay apart between buildings.
    return { id: id * 10 + place, name, phone, contactTypeId };
  });
}

const CASES = [
  { system: 'Sprinklers of floor 3', description: 'A valve is replaced.', type: 302, hours: 6 },
  { system: 'Smoke detectors, lobby', description: 'Painting is under way.', type: 303, hours: 4 },
  { system: 'Emergency generator', description: 'Yearly load test.', type: 301, hours: 8 },
  { system: 'Standpipe, east stairs', description: 'A leak at the riser.', type: 302, hours: 3 },
] as const;

/** Makes the technician's impairments. Every fourth has ended, and every fifth hasn't begun. */
export function makeImpairments(
  firstId: number,
  count: number,
  buildings: readonly Building[],
  assignee: Party,
  now: number,
): Impairment[] {
  return Array.from({ length: count }, (_, index) => {
    const { system, description, type, hours } = CASES[index % CASES.length]!;
    // There are four cases too, so each one that is over is the standpipe, the last of them.
    const isOver = index % 4 === 3;
    // Index 19 is the first that is both over and planned. Planned wins below: it starts tomorrow,
    // is 'Scheduled' and has no restoredAt.
    const isPlanned = index % 5 === 4;
    // Planned ones start in a day, ended ones started two days ago, and the rest an hour ago. The
    // shortest case lasts three hours, so none of the open ones has run past its duration at the
    // time given.
    const startAt = toMinute(isPlanned ? now + DAY : now - (isOver ? 2 * DAY : HOUR));
    // An ended one was restored two hours after its start, within its three hours. The comments
    // and history are new arrays for each impairment, so entries added to one don't show in
    // another.
    return {
      id: firstId + index,
      code: now,
      building: buildings[index % buildings.length]!,
      type: IMPAIRMENT_TYPES.find(({ id }) => id === type)!,
      system,
      description,
      startAt,
      duration: hours * 60,
      status: isPlanned ? 'Scheduled' : isOver ? 'Restored' : 'Open',
      restoredAt: isOver && !isPlanned ? startAt + 2 * HOUR : undefined,
      assignee,
      task: undefined,
      comments: [],
      history: [{ details: 'Impairment created.', at: startAt, by: assignee.name }],
    };
  });
}

/**
 * Cuts off the seconds and milliseconds, so 125000 becomes 120000. As a const it exists only once
 * the module has loaded, which is in time for makeImpairments, called later.
 */
const toMinute = (at: number) => at - (at % 60_000);

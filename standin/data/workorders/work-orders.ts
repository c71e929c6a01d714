/** Makes work orders as a property manager meets them on an ordinary day, each with its story so far. */
import { ISSUE_TYPES } from './issue-types.ts';
import { NO_COST } from './job-costs.ts';
import type { Random } from '../random.ts';
import type { Building, HistoryEntry, Party, Status, WorkOrder } from '../records.ts';
import { formFor } from './work-order-forms.ts';

/**
 * Times are in milliseconds, like `now`, so ages and steps can be added to it and taken from it
 * directly.
 */
const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/**
 * A flag that is left out counts as no. The flags decide two things that have to agree: the status
 * from statusOf and the lines of history from makeWorkOrder.
 */
interface Situation {
  /** How long ago the work order was made. */
  readonly age: readonly [from: number, to: number];
  readonly critical?: boolean;
  readonly acknowledged?: boolean;
  readonly arrived?: boolean;
  readonly scheduled?: boolean;
  readonly onHold?: boolean;
  readonly comment?: boolean;
}

const COMMENTS = [
  'Found the cause, picking up parts at the supply house.',
  'Temporary fix in place, will return to finish it properly.',
  'Spoke with the tenant, they prefer that we work after 5 PM.',
  'Needs a second pair of hands, asked the office for help.',
];

const REASONS_TO_HOLD = [
  'Part is on order, the supplier promised delivery within the week.',
  'Tenant asked us to come back after their audit.',
  'Waiting for the approval of the estimate.',
  'No access to the suite until the locksmith has been here.',
];

const AWAITING_ACKNOWLEDGEMENT: Situation = { age: [5 * MINUTE, 80 * MINUTE] };
const AWAITING_ARRIVAL: Situation = { age: [90 * MINUTE, 5 * HOUR], acknowledged: true };
const UNDER_WAY: Situation = { age: [5 * HOUR, 30 * HOUR], acknowledged: true, arrived: true };

/** What an assignee has on the list, in turn. */
const ASSIGNED: readonly Situation[] = [
  AWAITING_ACKNOWLEDGEMENT,
  AWAITING_ARRIVAL,
  { ...UNDER_WAY, comment: true },
  { age: [4 * MINUTE, 12 * MINUTE], critical: true },
  {
    age: [2 * DAY, 6 * DAY],
    acknowledged: true,
    arrived: true,
    onHold: true,
  },
  { age: [4 * DAY, 7 * DAY], acknowledged: true },
  { age: [1 * DAY, 3 * DAY], scheduled: true },
  UNDER_WAY,
  { age: [40 * MINUTE, 3 * HOUR], critical: true, acknowledged: true, arrived: true },
  AWAITING_ARRIVAL,
  { age: [5 * HOUR, 20 * HOUR] },
  {
    age: [1 * DAY, 4 * DAY],
    acknowledged: true,
    onHold: true,
  },
  { ...UNDER_WAY, comment: true },
];

/**
 * None of these is acknowledged, held or scheduled, so statusOf makes them all 'New'.
 */
const UNASSIGNED: readonly Situation[] = [
  { age: [3 * MINUTE, 90 * MINUTE] },
  { age: [2 * HOUR, 9 * HOUR] },
  { age: [5 * MINUTE, 40 * MINUTE], critical: true },
  { age: [10 * HOUR, 3 * DAY] },
];

/** A work order still without its number. */
interface Plan {
  readonly situation: Situation;
  readonly assignee: Party | undefined;
  readonly building: Building;
  readonly createdAt: number;
}

/**
 * Goes through the situations in turn rather than by chance, so a long enough list is sure to
 * contain each kind. With an assignee there are 13 of them, and the order at index 13 starts again
 * with the first. Building and age are drawn at random.
 */
export function planWorkOrders(
  count: number,
  assignee: Party | undefined,
  buildings: readonly Building[],
  now: number,
  random: Random,
): Plan[] {
  const situations = assignee ? ASSIGNED : UNASSIGNED;
  return Array.from({ length: count }, (_, index) => {
    // The remainder keeps the index inside the list, which is what makes the cast hold.
    const situation = situations[index % situations.length] as Situation;
    return {
      situation,
      assignee,
      building: random.pick(buildings),
      createdAt: now - random.between(...situation.age),
    };
  });
}

/**
 * The order of the checks matters: a held order is acknowledged too and would otherwise come out
 * as 'Open', and a scheduled one that nobody has acknowledged as 'New'.
 */
function statusOf({ situation, assignee }: Plan): Status {
  if (situation.onHold) return 'Open/On-Hold';
  if (situation.scheduled) return 'Scheduled';
  return assignee && situation.acknowledged ? 'Open' : 'New';
}

/**
 * Draws from `random` in a fixed sequence. To add, drop or move a draw changes what every later
 * draw yields, and so the whole organization that a seed produces.
 */
export function makeWorkOrder(
  id: number,
  plan: Plan,
  dispatcher: Party,
  now: number,
  code: number,
  random: Random,
): WorkOrder {
  const { situation, assignee, building, createdAt } = plan;
  const tenant = random.pick(building.tenants);
  const contact = random.pick(tenant.contacts);
  // A critical order gets an issue type that is marked urgent, so at least one such type has to
  // exist.
  const issueType = random.pick(
    situation.critical ? ISSUE_TYPES.filter(({ isUrgent }) => isUrgent) : ISSUE_TYPES,
  );
  const report = random.pick(issueType.reports);

  const history: HistoryEntry[] = [];
  // The time of the next entry. It starts at the creation, so the oldest line of history and
  // `createdAt` are the same moment.
  let at = createdAt;
  /** The next thing that happened: within hours, and before now. */
  function then(details: string, by: Party): number {
    // Newest first: the latest entry is at index 0.
    history.unshift({ details, at, by: by.name });
    const happened = at;
    // Half of the time left, but three hours at most, keeps the story from running past `now`.
    // With 40 minutes left the next step takes 5 to 20 minutes; with 8 hours left it takes 45
    // minutes to 3 hours.
    const atMost = Math.min(3 * HOUR, Math.floor((now - at) / 2));
    at += random.between(Math.floor(atMost / 4), atMost);
    // Answers the time of the entry just written, not the advanced one, so `acknowledgedAt` and
    // `arrivedAt` equal the times in the history.
    return happened;
  }
  // These calls have to stay in the order of the story, since each one moves the clock on for the
  // next.
  then('Request received', contact);
  if (assignee) then(`Task assigned to ${assignee.name}`, dispatcher);
  const worker = assignee ?? dispatcher;
  const acknowledgedAt = situation.acknowledged ? then('Acknowledged', worker) : undefined;
  const arrivedAt = situation.arrived ? then('Arrived', worker) : undefined;
  if (situation.comment) then(`Comment "${random.pick(COMMENTS)}"`, worker);
  if (situation.onHold) then(`Put task on hold "${random.pick(REASONS_TO_HOLD)}"`, worker);

  return {
    id,
    code,
    building,
    floor: contact.suite.floor,
    suite: contact.suite.name,
    suiteId: contact.suite.id,
    location: report.location,
    issueType,
    details: report.details,
    tenant,
    contact,
    assignee,
    status: statusOf(plan),
    critical: situation.critical ?? false,
    flag: random.chance(0.2) ? random.between(1, 4) : 0,
    createdAt,
    acknowledgedAt,
    arrivedAt,
    scheduledAt: situation.scheduled ? nextMorning(now, random.between(1, 5)) : undefined,
    stampedPosition: undefined,
    photoPosition: undefined,
    form: formFor(issueType.name),
    questions: [],
    workSummary: '',
    hours: 0,
    jobCost: NO_COST,
    history,
    documents: [],
  };
}

/**
 * Nine o'clock local time, so many days ahead: on a Monday at 15:00, one day gives Tuesday at
 * 9:00. `setHours` answers the new time in milliseconds.
 */
function nextMorning(now: number, days: number): number {
  const date = new Date(now + days * DAY);
  return date.setHours(9, 0, 0, 0);
}

/**
 * Impairments: the user's list, the types with the people who must be notified, and the changes of phones.
 */
import { mayEnter, nextCode, type Data } from '../data/data.ts';
import {
  GROUP,
  IMPAIRMENT_TYPES,
  keyContactsOf,
  PROFILES,
  type Impairment,
} from '../data/impairments.ts';
import type { HistoryEntry, User } from '../data/records.ts';
import { askedBuilding, buildingsOf } from './buildings.ts';
import { mappingsIn, refuse, type Asked, type Route } from './route.ts';
import { entryRecord, sentFlag, sentId, sentTime } from './wire.ts';

/**
 * Lists impairments and applies the changes phones send for them. changeImpairment hands a new one
 * to create; for the rest it finds the impairment, runs the chosen action and writes the line it
 * returns into the history. Durations are kept in minutes, and the expected end is worked out from
 * start and duration when the record is sent. The id sent out is 500,000 higher than the one used
 * as key, so askedImpairment has to take that off again.
 */
const MINUTE = 60_000;

/**
 * A map keeps the order of insertion and create adds at its end, so reversing puts the newest
 * first. The spread makes a new array, and the stored order stays.
 */
export function impairmentsOf({ impairments }: Data, user: User): Impairment[] {
  return [...impairments.values()].filter(({ building }) => mayEnter(user, building)).toReversed();
}

export const listImpairments: Route = ({ data, user }) => ({
  impairmentData: impairmentsOf(data, user).map(impairmentRecord),
  timestamp: data.latestCode,
});

export const listImpairmentTypes: Route = ({ data, user }) => ({
  impairmentTypeData: IMPAIRMENT_TYPES,
  notificationProfileData: PROFILES.map((profile) => ({ ...profile, groupId: GROUP })),
  bldgData: buildingsOf(data, user).map((building) => ({
    id: sentId(building.id),
    groupId: GROUP,
    keyContacts: keyContactsOf(building, data.assignees),
  })),
});

function impairmentRecord(one: Impairment): object {
  const { id, building, startAt, duration, restoredAt, status, task } = one;
  // A duration of 135 minutes is sent as 2 hours and 15 minutes.
  const [hours, minutes] = [Math.floor(duration / 60), duration % 60];
  return {
    // An impairment has another id than its service request.
    id: id + 500_000,
    serviceRequestId: sentId(id),
    ...(one.externalMapping === undefined ? {} : { externalMapping: one.externalMapping }),
    site: sentId(building.id),
    siteName: building.name,
    siteAdrress: building.address.street,
    startDate: sentTime(startAt),
    hasStarted: startAt <= Date.now(),
    durationHours: hours,
    durationMinutes: minutes,
    estimatedDuration: `${hours}:${minutes}`,
    estimatedDateRestored: sentTime(startAt + duration * MINUTE),
    dateRestored: sentTime(restoredAt),
    description: one.description,
    impairedSystem: one.system,
    status,
    isRestored: sentFlag(id, status === 'Restored'),
    isExtended: sentFlag(id, status === 'Extended'),
    isOverdue: sentFlag(id, status === 'Overdue'),
    assignToId: sentId(one.assignee.id),
    assignToName: one.assignee.name,
    impairmentTypeId: String(one.type.id),
    impairmentTypeName: one.type.name,
    linkedTaskId: task?.id ?? '0',
    linkedTaskName: task?.name ?? '',
    linkedTasks: [],
    linkedEquipment: [],
    comments: one.comments.map(numberedEntry),
    history: one.history.map(numberedEntry),
  };
}

/**
 * Numbers follow the place in the list. New entries go in at the front, so an older entry's number
 * rises with each one added.
 */
const numberedEntry = (entry: HistoryEntry, place: number) => ({
  id: place + 1,
  ...entryRecord(entry),
});

/**
 * The first mapping wins over impId, for an impairment the phone knows only by its placeholder.
 * Otherwise 500042 is looked up as 42.
 */
function askedImpairment({ data, parameters }: Asked): Impairment | undefined {
  const [mapping] = mappingsIn(parameters);
  return mapping
    ? [...data.impairments.values()].find((one) => one.externalMapping === mapping.externalMapping)
    : data.impairments.get(Number(parameters.get('impId')) - 500_000);
}

const create: Route = (asked) => {
  const { data, user, parameters, at } = asked;
  const placeholder = parameters.get('impId_externalKey') ?? '';
  const known = [...data.impairments.values()].some((one) => one.externalMapping === placeholder);
  // A phone that sends the same new impairment twice gets success both times, but only one is
  // stored. The test for an empty placeholder keeps impairments sent without one from counting as
  // repeats of each other.
  if (placeholder && known) return {};
  const building = askedBuilding(asked);
  const type = IMPAIRMENT_TYPES.find(({ id }) => id === Number(parameters.get('impTypeId')));
  const startAt = Number(parameters.get('impStartTime'));
  // A start that is missing, 0 or not a number is refused here, before an id is used up.
  if (!building || !type || !startAt) return refuse('A building, a type and a start are needed.');
  // Raised first, because the new number serves as both the key and the id.
  data.lastId += 1;
  data.impairments.set(data.lastId, {
    id: data.lastId,
    externalMapping: placeholder,
    code: nextCode(data),
    building,
    type,
    system: parameters.get('impSystem') ?? '',
    description: parameters.get('impDesc') ?? '',
    startAt,
    duration: spanIn(parameters),
    status: startAt > at ? 'Scheduled' : 'Open',
    restoredAt: undefined,
    assignee: user.party,
    task: undefined,
    comments: [],
    history: [{ details: 'Impairment created.', at, by: user.party.name }],
  });
  return {};
};

/**
 * One hour and 30 minutes give 90. A part that is not sent counts as 0.
 */
const spanIn = (parameters: URLSearchParams) =>
  Number(parameters.get('impDurationHours')) * 60 + Number(parameters.get('impDurationMins'));

/** Each action answers the line for the history. */
const ACTIONS = new Map(
  Object.entries<(impairment: Impairment, asked: Asked) => string | undefined>({
    resolveImpairment(impairment, { at }) {
      impairment.status = 'Restored';
      impairment.restoredAt = at;
      return 'Impairment restored.';
    },
    // The sent time is added to the duration and does not replace it: 120 minutes extended by 30
    // become 150. This also moves the expected end.
    extendImpairent(impairment, { parameters }) {
      impairment.status = 'Extended';
      impairment.duration += spanIn(parameters);
      return 'Impairment extended.';
    },
    submitAddImpairmentComment(impairment, { parameters, at, user }) {
      const details = parameters.get('comment') ?? '';
      impairment.comments.unshift({ details, at, by: user.party.name });
      return 'Added comment.';
    },
    saveLinkedTask(impairment, { data, parameters }) {
      const task = data.pmTasks.get(Number(parameters.get('linkedTaskNum')));
      // Without a line changeImpairment refuses, so an unknown task leaves neither a link nor a
      // history entry.
      if (!task) return undefined;
      // Only the id and name are copied, so a later change of the task's name does not show here.
      impairment.task = { id: task.id, name: task.name };
      return `Added Linked Task #${task.id}`;
    },
    removeLinkedTask(impairment) {
      // The task is read before it is cleared, since the history line still needs its id.
      const { task } = impairment;
      impairment.task = undefined;
      return `Removed Linked Task #${task?.id ?? ''}`;
    },
  }),
);

export const changeImpairment: Route = (asked) => {
  const { data, parameters, at, user } = asked;
  const action = parameters.get('fsbmt') ?? '';
  // Handled first because a new impairment can't be found yet, and create writes its own first
  // history entry.
  if (action === 'saveImpair') return create(asked);
  const impairment = askedImpairment(asked);
  const line = impairment && ACTIONS.get(action)?.(impairment, asked);
  // Covers an impairment that was not found, an unknown action and an action that returned no
  // line. History and code are touched only after this point, so a refused change leaves both as
  // they were.
  if (!line) return refuse('This change can not be made.');
  impairment.history.unshift({ details: line, at, by: user.party.name });
  impairment.code = nextCode(data);
  return {};
};

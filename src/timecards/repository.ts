/**
 * The user's time card on the device, and the one road of its changes: the days and what the server
 * is told of them are kept together or not at all.
 */
import { makeCall } from '../core/queue/queue.ts';
import { getPropsReq, type Entered, type QueuedWrite } from '../core/queue/write.ts';
import type { Parameters } from '../core/requests/builders.ts';
import { getPMO } from '../core/session/session.ts';
import type { Step, Steps } from '../core/store/store.ts';
import { Stored } from '../core/store/stored.ts';
import { decimal, list } from '../core/text/decode.ts';
import { formatDateQor, formatDtOnly } from '../core/text/dates.ts';
import { fromFloatHours, toHHMM } from '../core/text/hours.ts';
import { commentFor, submitted } from './day.ts';
import {
  dayOn,
  decodeDay,
  decodeTimeCard,
  withDays,
  type TimeCard,
  type TimeCardDay,
  type TimeEntry,
} from './time-card.ts';
import type { Week } from './weeks.ts';

/** As the server has sent it. */
const sent = new Stored(() => `timeCardsList_${getPMO().id}`, decodeTimeCard, undefined);
/** The days that have changed here since, so that a tap doesn't write two years of them. */
const since = new Stored<readonly TimeCardDay[]>(
  () => `${sent.key}_since`,
  (json) => list(json, decodeDay),
  [],
);

export const timeCard = {
  get key(): string {
    return sent.key;
  },
  /** Whatever changes here changes the time card. */
  get keys(): readonly string[] {
    return [sent.key, since.key];
  },
  /** Undefined while it has never been loaded. */
  async read(): Promise<TimeCard | undefined> {
    const [card, changed] = await Promise.all([sent.read(), since.read()]);
    return card && withDays(card, changed);
  },
  /** The steps that store the server's next one. */
  keep(reply: string): Steps {
    return [
      [sent.key, reply],
      [since.key, '[]'],
    ];
  },
};

/** Names a day to the queue, so that it can be marked while its hours wait to be sent. */
export function keyOf(day: Date | string): string {
  return `${timeCard.key}_${typeof day === 'string' ? day : formatDateQor(day)}`;
}

/** `alongside` is kept with it. */
export async function saveDay(day: TimeCardDay, alongside: Steps): Promise<void> {
  await makeCall([report(day, false)], [change([day]), ...alongside]);
}

/** Saves the day and submits its whole week, in one transaction. */
export async function submitWeek(day: TimeCardDay, week: Week, alongside: Steps): Promise<void> {
  const card = withDays((await timeCard.read()) ?? [], [day]);
  const reported = week.days
    .flatMap((one) => (one && dayOn(card, formatDateQor(one))) ?? [])
    .filter(({ list }) => list.length > 0)
    .map(submitted);
  await makeCall(
    [report(day, false), ...reported.map((one) => report(one, true))],
    [change(reported), ...alongside],
  );
}

function change(days: readonly TimeCardDay[]): Step {
  const isChanged = ({ date }: TimeCardDay) => days.some((day) => day.date === date);
  return since.step((kept) => [...kept.filter((day) => !isChanged(day)), ...days]);
}

function report({ date, list }: TimeCardDay, isSubmitted: boolean): QueuedWrite {
  return getPropsReq(
    {
      qorBT: 'OB',
      json: 'T',
      subTT: 'UpdateTimeCardData',
      fsbmt: 'addTimeCardHours',
      employee_id: getPMO().lprty,
      labor_date: formatDtOnly(date),
      submitted: isSubmitted ? 1 : 0,
      tz: Date.now(),
      ...parametersOf(list),
    },
    { module_name: 'timecards', about: keyOf(date), tells: 'hours', entered: sayHours(list) },
    true,
  );
}

const sayHours = (list: readonly TimeEntry[]): Entered =>
  list.flatMap(({ name, hours, note }) => [
    [name, hours ? toHHMM(fromFloatHours(hours)) : ''],
    [commentFor(name), note],
  ]);

/** All that a day of this change would have. */
export function minutesIn({ parameters }: QueuedWrite): number {
  const hours = Object.entries(parameters).flatMap(([name, value]) =>
    name.startsWith('hours_') ? list(value, decimal) : [],
  );
  return hours.reduce((total, one) => total + fromFloatHours(one), 0);
}

/** Each entry has its own, also where there are several of one type. */
function parametersOf(list: readonly TimeEntry[]): Parameters {
  const byType = [...Map.groupBy(list, ({ id }) => id)];
  return Object.fromEntries(
    byType.flatMap(([id, entries]): [string, readonly (string | number)[]][] => [
      [`hours_${id}`, entries.map(({ hours }) => hours)],
      [`cmt_${id}`, entries.map(({ note }) => note.trim())],
    ]),
  );
}

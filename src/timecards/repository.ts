/**
 * The user's time card on the device, and the one road of its changes: the days and what the server
 * is told of them are kept together or not at all.
 */
import { getRefusedCalls, makeCall, unsentRecords } from '../core/queue/queue.ts';
import { requireRebaser } from '../core/queue/sending/rebase.ts';
import { getPropsReq, timeOf, type FormValues, type QueuedWrite } from '../core/queue/write.ts';
import type { Parameters } from '../core/requests/builders.ts';
import { getPMO } from '../core/session/session.ts';
import { tryStore } from '../core/store/try-store.ts';
import type { StoreOp, StoreOps } from '../core/store/store.ts';
import { readTogether, Stored } from '../core/store/stored.ts';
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
import { entryParameters } from './merge-day.ts';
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
    const [card, changed] = await readTogether(sent, since);
    return card && withDays(card, changed);
  },
  /** The steps that store the server's next one. */
  keep(reply: string): StoreOps {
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

/** `before` is the day that the user has changed; `alongside` is kept with it. */
export async function saveDay(
  day: TimeCardDay,
  before: TimeCardDay | undefined,
  alongside: StoreOps,
): Promise<void> {
  await makeCall([report(day, entriesOf(before))], [change([day]), ...alongside]);
}

/** Saves the day and submits its whole week, in one transaction. */
export async function submitWeek(
  day: TimeCardDay,
  before: TimeCardDay | undefined,
  week: Week,
  alongside: StoreOps,
): Promise<void> {
  const { calls, steps } = await submissionOf(day, before, week);
  await makeCall(calls, [...steps, ...alongside]);
}

/** What the server would be told, and how the days change. */
export async function submissionOf(day: TimeCardDay, before: TimeCardDay | undefined, week: Week) {
  const card = withDays((await timeCard.read()) ?? [], [day]);
  const days = week.days.flatMap((one) => (one ? formatDateQor(one) : []));
  const reported = days.flatMap((date) => dayOn(card, date) ?? []);
  const { calls, steps } = submit(reported, [days[0]!, days.at(-1)!]);
  return { calls: [report(day, entriesOf(before)), ...calls], steps };
}

/** What another phone has reported for a week that is submitted here goes along, as of the same tap. */
export async function submitOtherPhonesDays(
  card: TimeCard,
  week: readonly string[],
  at: number,
): Promise<void> {
  const { key } = timeCard;
  const [waiting, refused] = await Promise.all([unsentRecords(), getRefusedCalls()]);
  // Somebody else may have come in.
  if (timeCard.key !== key) return;
  // Else a server that takes none would be told of them for ever.
  const refusedNow = refused.flatMap(({ call }) =>
    call && timeOf(call) === at ? call.recordKey : [],
  );
  const [first = '', last = ''] = week;
  const others = card.filter(
    ({ date, list }) =>
      // The server may answer more than it was asked for.
      date >= first &&
      date <= last &&
      !waiting.has(keyOf(date)) &&
      !refusedNow.includes(keyOf(date)) &&
      !list.some((one) => one.is_submitted),
  );
  const { calls, steps } = submit(others, week, at);
  if (calls.length > 0) await tryStore(makeCall(calls, steps));
}

/** Days without entries are passed over. */
function submit(days: readonly TimeCardDay[], week: readonly string[], at = Date.now()) {
  const reported = days.filter(({ list }) => list.length > 0).map(submitted);
  return {
    calls: reported.map((day) => ({
      ...report(day, { ...entriesOf(day), week }, 1, at),
      // The server takes no more hours for any day of the week then.
      dependsOn: ['hours', ...days.map(({ date }) => keyOf(date))],
    })),
    steps: [change(reported)],
  };
}

function change(days: readonly TimeCardDay[]): StoreOp {
  const isChanged = ({ date }: TimeCardDay) => days.some((day) => day.date === date);
  return since.updateOp((kept) => [...kept.filter((day) => !isChanged(day)), ...days]);
}

const entriesOf = (day: TimeCardDay | undefined) => entryParameters(day?.list ?? []);

function report(
  { date, list }: TimeCardDay,
  base: Parameters,
  isSubmitted: 0 | 1 = 0,
  at = Date.now(),
): QueuedWrite {
  requireRebaser(keyOf(date));
  return getPropsReq(
    {
      qorBT: 'OB',
      json: 'T',
      subTT: 'UpdateTimeCardData',
      fsbmt: 'addTimeCardHours',
      employee_id: getPMO().lprty,
      labor_date: formatDtOnly(date),
      submitted: isSubmitted,
      tz: at,
      ...entryParameters(list),
    },
    {
      module_name: 'timecards',
      recordKey: keyOf(date),
      touches: isSubmitted ? 'submission' : 'hours',
      formValues: sayHours(list),
      base,
      // What is submitted can't be told again, and a line that nobody has filled in needn't be.
      ...(!isSubmitted && {
        target: entryParameters(
          list.filter(({ id, hours, note }) => hours || note || `hours_${id}` in base),
        ),
      }),
    },
    true,
  );
}

const sayHours = (list: readonly TimeEntry[]): FormValues =>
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

/**
 * Stores the user's time card, and saves its changes: the changed days are stored in one transaction with the
 * calls that send them.
 */
import { getRefusedCalls, makeCall, unsentRecords } from '../core/queue/queue.ts';
import { requireRebaser } from '../core/queue/sending/rebase.ts';
import type { PartKind } from '../core/queue/parts.ts';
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

/** The time card as the server has sent it. */
const sent = new Stored(() => `timeCardsList_${getPMO().id}`, decodeTimeCard, undefined);
/** The days that were changed here since then. A tap stores only these, not two years of days. */
const changedDays = new Stored<readonly TimeCardDay[]>(
  () => `${sent.key}_since`,
  (json) => list(json, decodeDay),
  [],
);

export const timeCard = {
  get key(): string {
    return sent.key;
  },
  /** The store keys to watch for changes of the time card. */
  get keys(): readonly string[] {
    return [sent.key, changedDays.key];
  },
  /** Undefined until it was loaded for the first time. */
  async read(): Promise<TimeCard | undefined> {
    const [card, changed] = await readTogether(sent, changedDays);
    return card && withDays(card, changed);
  },
  /** The operations that store a time card that was just loaded. */
  keep(reply: string): StoreOps {
    return [
      [sent.key, reply],
      [changedDays.key, '[]'],
    ];
  },
};

/** The key under which the queue knows a day, so that days with unsent hours can be marked. */
export function keyOf(day: Date | string): string {
  return `${timeCard.key}_${typeof day === 'string' ? day : formatDateQor(day)}`;
}

/** `base` is the stored day that the user has changed; `alongside` is stored in the same transaction. */
export async function saveDay(
  day: TimeCardDay,
  base: TimeCardDay | undefined,
  alongside: StoreOps,
): Promise<void> {
  await makeCall([report(day, entriesOf(base))], [change([day]), ...alongside]);
}

/** Saves the day and submits its whole week, in one transaction. */
export async function submitWeek(
  day: TimeCardDay,
  base: TimeCardDay | undefined,
  week: Week,
  alongside: StoreOps,
): Promise<void> {
  const { calls, ops } = await submissionOf(day, base, week);
  await makeCall(calls, [...ops, ...alongside]);
}

/** The calls that submit the week, and the operations that change its days. */
export async function submissionOf(day: TimeCardDay, base: TimeCardDay | undefined, week: Week) {
  const card = withDays((await timeCard.read()) ?? [], [day]);
  const days = week.days.flatMap((one) => (one ? formatDateQor(one) : []));
  const reported = days.flatMap((date) => dayOn(card, date) ?? []);
  const { calls, ops } = submit(reported, days);
  return { calls: [report(day, entriesOf(base)), ...calls], ops };
}

/**
 * Also submits what another phone has reported for a week that is submitted here. `at` is the time of the
 * tap.
 */
export async function submitOtherPhonesDays(
  card: TimeCard,
  week: readonly string[],
  at: number,
): Promise<void> {
  const { key } = timeCard;
  const [waiting, refused] = await Promise.all([unsentRecords(), getRefusedCalls()]);
  // Another user may have logged in meanwhile.
  if (timeCard.key !== key) return;
  // Days that were refused once are left out, or they would be sent and refused for ever.
  const refusedNow = refused.flatMap(({ write }) =>
    write && timeOf(write) === at ? write.recordKey : [],
  );
  const [first = '', last = ''] = week;
  const others = card.filter(
    ({ date, list }) =>
      // Some servers answer with more days than they were asked for.
      date >= first &&
      date <= last &&
      !waiting.has(keyOf(date)) &&
      !refusedNow.includes(keyOf(date)) &&
      !list.some((one) => one.is_submitted),
  );
  const { calls, ops } = submit(others, [first, ...others.map(({ date }) => date), last], at);
  if (calls.length > 0) await tryStore(makeCall(calls, ops));
}

/** Days without entries are left out. `week` are its dates, from the first to the last. */
function submit(days: readonly TimeCardDay[], week: readonly string[], at = Date.now()) {
  const reported = days.filter(({ list }) => list.length > 0).map(submitted);
  const ends = [week[0]!, week.at(-1)!];
  return {
    calls: reported.map((day) => ({
      ...report(day, { ...entriesOf(day), week: ends }, 1, at),
      // Hours of any day go first: after a submission, the server accepts none for the whole week. A day whose
      // hours were refused may not be among the reported ones.
      dependsOn: ['hours' satisfies PartKind, ...week.map(keyOf)],
    })),
    ops: [change(reported)],
  };
}

function change(days: readonly TimeCardDay[]): StoreOp {
  const isChanged = ({ date }: TimeCardDay) => days.some((day) => day.date === date);
  return changedDays.updateOp((kept) => [...kept.filter((day) => !isChanged(day)), ...days]);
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
      // What is sent again if another phone overwrites it: no submission, and no blank lines.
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

/** The time that the call reports for its day. */
export function minutesIn({ parameters }: QueuedWrite): number {
  const hours = Object.entries(parameters).flatMap(([name, value]) =>
    name.startsWith('hours_') ? list(value, decimal) : [],
  );
  return hours.reduce((total, one) => total + fromFloatHours(one), 0);
}

/** Loads the user's time card: all months for which they can report time. */
import { CONST } from '../core/constants.ts';
import type { Rebaser } from '../core/queue/sending/rebase.ts';
import { getReadReq, type RequestProps } from '../core/requests/builders.ts';
import { getPMO, type Session } from '../core/session/session.ts';
import { formatDate, formatDtOnly } from '../core/text/dates.ts';
import { list } from '../core/text/decode.ts';
import { renewList } from '../sync/engine/fresh.ts';
import { readRawList } from '../sync/engine/empty-lists.ts';
import type { Run } from '../sync/engine/run.ts';
import { upToDate } from '../sync/on-demand/stamps.ts';
import { submitOtherPhonesDays, timeCard } from './repository.ts';
import { dayOn, decodeTimeCard } from './time-card.ts';
import { entryParameters, hasTime, mergeDay } from './merge-day.ts';
import { monthRange } from './weeks.ts';

export async function loadTCards(run: Run): Promise<void> {
  run.progress('Loading Time Cards');
  const sent = await readRawList(run, {
    key: timeCard.key,
    request: getTimeCard(run.session),
    subject: 'Time Cards.',
    rowsIn: 'listTimeCards',
    idName: 'date',
    isSigned: true,
  });
  if (!sent) return;
  await run.store([...timeCard.keep(sent.text), ...upToDate('timecards', sent.timestamp)]);
}

/** Reads the time card again, if that is due, while the user looks at it. */
export function renewTimeCard(): Promise<void> {
  return renewList(timeCard.key, loadTCards);
}

/**
 * Reads the day as the server has it. For a submission that is the whole week, so that one reply serves all
 * its days.
 */
export const rebaser: Rebaser = {
  request(date, { week = [date, date] }) {
    const [first = '', last = ''] = list(week, String).map(formatDtOnly);
    return { ...getDays(getPMO(), first, last), timeout: CONST.HALF_MINUTE };
  },
  // Hours that the server lacks for a moment would be deleted, unless the user has just changed them.
  isMissing: (reply, date, base) =>
    hasTime(base) && !dayOn(decodeTimeCard(reply) ?? [], date)?.list.length,
  parametersFrom(reply, date) {
    const card = decodeTimeCard(reply);
    return card && entryParameters(dayOn(card, date)?.list ?? []);
  },
  merge: mergeDay,
  isClosed(reply, date) {
    const day = dayOn(decodeTimeCard(reply) ?? [], date);
    return day?.list.some((one) => one.is_submitted) ?? false;
  },
  async onServerRecord(reply, { week }, { tz }) {
    if (week)
      await submitOtherPhonesDays(decodeTimeCard(reply) ?? [], list(week, String), Number(tz));
  },
};

function getTimeCard(session: Session): RequestProps {
  const [first, last] = monthRange(session, new Date());
  return getDays(session, formatDate(first), formatDate(last));
}

function getDays(session: Session, first: string, last: string): RequestProps {
  return getReadReq({
    qorBT: 'OB',
    json: 'T',
    subTT: 'GetTimeCardDataByDate',
    employee_id: session.lprty,
    start_date: first,
    end_date: last,
  });
}

/** Brings the user's time card to the device: all months that they can report time for. */
import { getReadReq, type RequestProps } from '../core/requests/builders.ts';
import type { Session } from '../core/session/session.ts';
import { formatDate } from '../core/text/dates.ts';
import { renewList } from '../sync/engine/fresh.ts';
import { readWhole } from '../sync/engine/meant.ts';
import type { Run } from '../sync/engine/run.ts';
import { upToDate } from '../sync/on-demand/stamps.ts';
import { timeCard } from './repository.ts';
import { monthRange } from './weeks.ts';

export async function loadTCards(run: Run): Promise<void> {
  run.progress('Loading Time Cards');
  const sent = await readWhole(run, {
    key: timeCard.key,
    request: getTimeCard(run.session),
    subject: 'Time Cards.',
    rowsIn: 'listTimeCards',
    isSigned: true,
  });
  if (!sent) return;
  await run.store([...timeCard.keep(sent.text), ...upToDate('timecards', sent.timestamp)]);
}

/** Renews the time card that the user is looking at, where that is due. */
export function renewTimeCard(): Promise<void> {
  return renewList(timeCard.key, loadTCards);
}

function getTimeCard(session: Session): RequestProps {
  const [first, last] = monthRange(session, new Date());
  return getReadReq({
    qorBT: 'OB',
    json: 'T',
    subTT: 'GetTimeCardDataByDate',
    employee_id: session.lprty,
    start_date: formatDate(first),
    end_date: formatDate(last),
  });
}

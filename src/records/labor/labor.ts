/** Hours of work on a record, as the server is told and as the history says until it has answered. */
import type { Parameters } from '../../core/requests/builders.ts';
import { getPMO } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import type { HistoryEntry } from '../history.ts';
import { chargeParameters, type Charge } from './charge.ts';

const ADDED = 'Added Labor';

interface Labor {
  /** As typed. */
  readonly hours: string;
  readonly note: string;
  readonly charge: Charge;
  /** Who pays, where the building asks for it. */
  readonly billTo: string | undefined;
}

export function addLabor({ hours, note, charge, billTo }: Labor) {
  const parameters: Parameters = {
    fsbmt: 'submitAddLabor',
    lprty: getPMO().lprty,
    lhrs: hours,
    note,
    ...chargeParameters(charge),
    ...(billTo && { billing_to_org_id: billTo }),
  };
  const rate = charge.rate ? ` (${charge.rate.name})` : '';
  return { parameters, pending: `${ADDED}: ${hours} hours of labor${rate}${STRINGS.PENDING}` };
}

/** Whether work was booked on the record; what still waits to be sent counts. */
export function hasLabor(history: readonly HistoryEntry[]): boolean {
  return history.some(({ details }) => details.includes(ADDED));
}

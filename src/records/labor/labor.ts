/** Hours of work on a record: the writes that send them, and their entries in the history. */
import type { Building } from '../../buildings/building.ts';
import { getRefusedCalls } from '../../core/queue/queue.ts';
import { addition } from '../../core/queue/touched-parts.ts';
import { timeOf, type FormValues } from '../../core/queue/write.ts';
import { getPMO } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import type { Named } from '../../core/text/decode.ts';
import { toFloatHours } from '../../core/text/hours.ts';
import { validateHours } from '../../core/text/validators.ts';
import { pendingEntry, type HistoryEntry } from '../history.ts';
import { keysOf } from '../reference.ts';
import type { Editable, EditableKind, Write } from '../save.ts';
import type { Billing } from '../charges/billing-fields.ts';
import { AS_PROPOSED, chargeOf, chargeParameters, type Charge } from '../charges/charge.ts';

const ADDED = 'Added Labor';

interface Labor extends Pick<Billing, 'note' | 'billTo'> {
  /** As typed. */
  readonly hours: string;
  readonly charge: Charge;
}

export function addLabor({ hours, note, charge, billTo }: Labor) {
  const parameters = {
    fsbmt: 'submitAddLabor' as const,
    lprty: getPMO().lprty,
    lhrs: hours,
    note,
    ...chargeParameters(charge),
    ...(billTo && { billing_to_org_id: billTo }),
  };
  const rate = charge.rate ? ` (${charge.rate.name})` : '';
  return {
    parameters,
    touches: addition('labor'),
    pending: `${ADDED}: ${hours} hours of labor${rate}${STRINGS.PENDING}`,
  };
}

export interface PlainLabor {
  /** As typed. */
  readonly hours: string;
  /** Undefined where no payer has to be chosen. */
  readonly payer?: Named | undefined;
}

/** Hours alone, at the building's default rate and markup. */
export const addHoursAsLabor = ({ hours, payer }: PlainLabor, building: Building | undefined) => ({
  ...addLabor({ hours, note: '', charge: chargeOf(AS_PROPOSED, building), billTo: payer?.id }),
  formValues: [
    [STRINGS.HOURS, hours],
    ...(payer ? [[STRINGS.BILL_TO, payer.name] as const] : []),
  ] as FormValues,
});

export const isWorkTime = (hours: string) => validateHours(hours) && Number(hours) > 0;

/** What a work clock has recorded, in minutes. */
export interface WorkedTime {
  readonly recorded: number;
  readonly billable: number;
  readonly charge: Charge;
}

export function commitTime<T extends Editable>(time: WorkedTime): Write<T> {
  const recorded = hoursOf(time.recorded);
  const billable = time.charge.isBillable ? hoursOf(time.billable) : recorded;
  return {
    parameters: {
      fsbmt: 'submitAddLabor',
      lprty: getPMO().lprty,
      isTimeTracking: true,
      ...chargeParameters(time.charge),
      lhrs: billable,
      timeTrackingOrigHrs: recorded,
    },
    touches: addition('labor'),
    formValues: [[STRINGS.HOURS, String(billable)]],
    change: (record) => ({ ...record, timeTrackingOrigHours: String(recorded) }),
    pending: STRINGS.COMITTING_RECORDED_TIME + recorded + STRINGS.PENDING2,
  };
}

/** The server refuses labor of zero hours. */
const hoursOf = (minutes: number) => Math.max(0.01, toFloatHours(minutes));

/** If the record has labor, the label asks for more hours, so that nobody enters the same ones again. */
export const hoursLabel = (history: readonly HistoryEntry[]) =>
  hasLabor(history) ? STRINGS.MORE_HOURS : STRINGS.HOURS;

/** Whether labor was booked on the record, pending labor included. */
export function hasLabor(history: readonly HistoryEntry[]): boolean {
  return history.some(({ details }) =>
    [ADDED, STRINGS.COMITTING_RECORDED_TIME].some((words) => details.includes(words)),
  );
}

/**
 * The record with the pending entries of labor that was refused and waits to be sent again: it was read anew since,
 * and lacks them.
 */
export async function withLaborSentAgain<
  T extends Editable & { readonly history: readonly HistoryEntry[] },
>(kind: Pick<EditableKind<T>, 'key'>, record: T): Promise<T> {
  const keys = keysOf(kind.key, record);
  const missing = (await getRefusedCalls(true)).flatMap(({ isWaiting, fsbmt, write }) =>
    isWaiting && fsbmt === 'submitAddLabor' && keys.includes(write?.recordKey ?? '')
      ? pendingEntry(ADDED + STRINGS.PENDING, new Date(timeOf(write!)))
      : [],
  );
  return missing.length > 0 ? { ...record, history: [...missing, ...record.history] } : record;
}

/**
 * The fields for the time of a stopped clock, before it is committed as labor: the user can correct it, and
 * choose what is billed.
 */
import { html, nothing } from 'lit-html';
import type { Building } from '../buildings/building.ts';
import { duration, faultInDuration } from '../kit/controls/duration.ts';
import { STRINGS } from '../core/strings/strings.ts';
import type { Draft } from '../kit/drafts.ts';
import { billableTick } from '../records/charges/billing-fields.ts';
import { chargeFields } from '../records/charges/charge-fields.ts';
import {
  AS_PROPOSED,
  chargeOf,
  type Charge,
  type ChosenCharge,
} from '../records/charges/charge.ts';
import type { WorkedTime } from '../records/labor/labor.ts';
import { billableSeconds, type Clock } from './clock.ts';
import { endOfIds, type Name } from './pane-view.ts';

interface ChosenTime extends ChosenCharge {
  readonly correction: Correction | null;
}

/** In minutes; null for a value that the user hasn't corrected. */
interface Correction {
  /** What the clock had counted then. If it has run since, the correction no longer applies. */
  readonly ticks: number;
  readonly recorded: number | null;
  readonly billable: number | null;
}

export const AS_COUNTED: ChosenTime = { ...AS_PROPOSED, correction: null };

/** For records whose time is never billed. */
export const UNBILLED: Charge = { isBillable: false, rate: undefined, markup: undefined };

const NO_LIMITS = { mobileTimeTrackingMinHrs: 0, mobileTimeTrackingIncrHrs: 0 };

function correctionOf({ correction }: ChosenTime, { ticks }: Clock): Correction {
  return correction?.ticks === ticks ? correction : { ticks, recorded: null, billable: null };
}

export function timeOf(
  chosen: ChosenTime,
  clock: Clock,
  building: Building | undefined,
): WorkedTime {
  const { recorded, billable } = correctionOf(chosen, clock);
  const seconds = recorded === null ? clock.ticks : recorded * 60;
  const billed = billableSeconds(seconds, building ?? NO_LIMITS);
  return {
    recorded: Math.floor(seconds / 60),
    billable: billable ?? Math.floor(billed / 60),
    charge: chargeOf(chosen, building),
  };
}

/** What the user has to correct before the time can be committed. */
export function faultInTime(name: Name, { recorded, billable, charge }: WorkedTime) {
  const [recordedId, billableId] = fieldsOf(name);
  if (recorded === 0) return { text: STRINGS.TIME_NOT_ZERO, field: recordedId };
  return (
    faultInDuration(recordedId, recorded) ??
    (charge.isBillable ? faultInDuration(billableId, billable) : undefined)
  );
}

const fieldsOf = (name: Name) =>
  [`txtRecordedTime${endOfIds(name)}`, `txtBillableTime${endOfIds(name)}`] as const;

interface Stopped {
  readonly name: Name;
  readonly clock: Clock;
  readonly building: Building | undefined;
  readonly chosen: Draft<ChosenTime>;
  readonly redraw: () => void;
}

function correct({ chosen, clock, redraw }: Stopped, fields: Partial<Correction>): void {
  chosen.change({ correction: { ...correctionOf(chosen.value, clock), ...fields } });
  redraw();
}

export function recordedTime(stopped: Stopped) {
  const { name, chosen, clock, building } = stopped;
  return duration({
    id: fieldsOf(name)[0],
    label: 'Recorded Time',
    minutes: timeOf(chosen.value, clock, building).recorded,
    change: (minutes = 0) => correct(stopped, { recorded: minutes, billable: null }),
  });
}

/** The fields for how much of it is billed, and at which rate. */
export function billedTime(stopped: Stopped) {
  const { name, chosen, clock, building, redraw } = stopped;
  const end = endOfIds(name);
  const ids = { rate: `ddLaborRate2${end}`, markup: `ddLaborMarkup2${end}` };
  const { billable, charge } = timeOf(chosen.value, clock, building);
  return html`${billableTick(`chkLaborBillable2${end}`, chosen, building, redraw)}
  ${
    charge.isBillable
      ? [
          duration({
            id: fieldsOf(name)[1],
            label: 'Billable Time',
            minutes: billable,
            change: (minutes = 0) => correct(stopped, { billable: minutes }),
          }),
          chargeFields(ids, chosen, building, redraw),
        ]
      : nothing
  }`;
}

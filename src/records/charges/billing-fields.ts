/** The fields for a note on labor or material, for whether it is billed, and to whom. */
import { html, nothing } from 'lit-html';
import type { Building } from '../../buildings/building.ts';
import type { Parameters } from '../../core/requests/builders.ts';
import type { Named } from '../../core/text/decode.ts';
import { showFault } from '../../kit/controls/fault.ts';
import { textField, tick } from '../../kit/controls/fields.ts';
import { AS_PROPOSED, isBilled, type ChosenCharge } from './charge.ts';
import { payerAmong, payerFault, payerField } from './payer-field.ts';

export interface BillingIds {
  readonly note: string;
  /** Absent for kinds of records whose building alone decides what is billed. */
  readonly isBillable?: string;
  readonly billTo?: string;
}

export interface Billed {
  /** Undefined if the device doesn't have it. */
  readonly building: Building | undefined;
  /** Who can be billed; empty where no payer has to be chosen. */
  readonly payers: readonly Named[];
}

export interface Billing extends Pick<ChosenCharge, 'isBillable'> {
  readonly note: string;
  /** Who pays, where the building asks for it. */
  readonly billTo: string | undefined;
}

/** The part of a draft that the fields write. */
interface Chosen<T> {
  readonly value: T;
  change(fields: Partial<T>, proposed?: Partial<T>): void;
}

const LONGEST_NOTE = 140;

export const NO_BILLING: Billing = { note: '', isBillable: null, billTo: undefined };

export function billingFields(
  ids: BillingIds,
  typed: Chosen<Billing>,
  { building, payers }: Billed,
  redraw: () => void,
) {
  const { note, billTo } = typed.value;
  return html`${textField({
    id: ids.note,
    label: 'NOTE',
    value: note,
    change: (text) => typed.change({ note: text }),
    longest: LONGEST_NOTE,
    lines: 3,
  })}
  ${
    ids.isBillable && !hidesBillable(building)
      ? billableTick(ids.isBillable, typed, building, redraw)
      : nothing
  }
  ${
    ids.billTo
      ? payerField(ids.billTo, payers, billTo, (id) => {
          typed.change({ billTo: id }, { billTo: payers[0]?.id });
          redraw();
        })
      : nothing
  }`;
}

export function billableTick(
  id: string,
  chosen: Chosen<Pick<ChosenCharge, 'isBillable'>>,
  building: Building | undefined,
  redraw: () => void,
) {
  return tick({
    id,
    label: 'Billable',
    isTicked: isBilled(chosen.value, building),
    change(isBillable) {
      chosen.change({ isBillable }, { isBillable: isBilled(AS_PROPOSED, building) });
      redraw();
    },
  });
}

/** The billing as it is shown; undefined if the user was told to choose a payer first. */
export async function takeBilling(
  { billTo: field }: BillingIds,
  { note, isBillable, billTo }: Billing,
  { building, payers }: Billed,
): Promise<Billing | undefined> {
  const fault = payerFault(payers, billTo, field);
  if (fault) {
    await showFault(fault);
    return undefined;
  }
  return {
    note,
    isBillable: hidesBillable(building) ? null : isBillable,
    billTo: payerAmong(payers, billTo)?.id,
  };
}

/** The write as it is sent for kinds of records whose building alone decides what is billed. */
export function asBuildingBills<W extends { readonly parameters: Parameters }>(
  write: W,
  building: Building | undefined,
): W {
  return { ...write, parameters: { ...write.parameters, billable: building?.billable ?? '' } };
}

/** Then the building alone decides what is billed. */
const hidesBillable = (building: Building | undefined) => building?.showBillableFlag === false;

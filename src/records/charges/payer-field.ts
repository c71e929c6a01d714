/** Where the user says who pays for their work. */
import { html, nothing } from 'lit-html';
import { STRINGS } from '../../core/strings/strings.ts';
import type { Named } from '../../core/text/decode.ts';
import { choice } from '../../kit/controls/choice.ts';
import type { Fault } from '../../kit/controls/fault.ts';

/** By id; undefined while nobody is chosen. */
type Chosen = string | undefined;

/** Nothing where no payer has to be chosen. */
export function payerField(
  id: string,
  payers: readonly Named[],
  chosen: Chosen,
  choose: (id: string) => void,
  isRequired = true,
) {
  if (payers.length === 0) return nothing;
  if (payers.length === 1) return html`<p id=${id}>${STRINGS.PAYERS_MISSING}</p>`;
  return choice({
    id,
    label: STRINGS.BILL_TO,
    rows: payers,
    chosen: payerAmong(payers, chosen),
    choose: (payer) => choose(payer.id),
    isRequired,
  });
}

/** As it is shown: one that can't be billed any more counts as not chosen. */
export const payerAmong = (payers: readonly Named[], chosen: Chosen): Named | undefined =>
  payers.find(({ id }) => id === chosen) ?? payers[0];

/** The fault if a payer has still to be chosen. */
export function payerFault(
  payers: readonly Named[],
  chosen: Chosen,
  field: string | undefined,
): Fault | undefined {
  if (payerAmong(payers, chosen)?.id !== '0') return undefined;
  return { text: payers.length > 1 ? STRINGS.SELECT_BILL_TO : STRINGS.PAYERS_MISSING, field };
}

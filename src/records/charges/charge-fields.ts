/** Where the user chooses what their work is charged at. */
import { nothing } from 'lit-html';
import type { Building } from '../../buildings/building.ts';
import { choice } from '../../kit/controls/choice.ts';
import { chargeOf, chargesOf, chooseRate, proposedWith, type ChosenCharge } from './charge.ts';

/** The part of a draft that the fields write. */
interface Chosen {
  readonly value: ChosenCharge;
  change(fields: Partial<ChosenCharge>, proposed: Partial<ChosenCharge>): void;
}

export function chargeFields(
  ids: { readonly rate: string; readonly markup: string },
  chosen: Chosen,
  building: Building | undefined,
  redraw: () => void,
) {
  const { rates, markups } = chargesOf(building);
  const charge = chargeOf(chosen.value, building);
  function change(fields: Partial<ChosenCharge>): void {
    chosen.change(fields, proposedWith({ ...chosen.value, ...fields }, building));
    redraw();
  }
  // A list with the row for no choice alone leaves nothing to choose.
  return [
    rates.length > 1
      ? choice({
          id: ids.rate,
          label: 'LABOR RATE',
          rows: rates,
          chosen: charge.rate,
          choose: (rate) => change(chooseRate(rate, charge)),
        })
      : nothing,
    markups.length > 1
      ? choice({
          id: ids.markup,
          label: 'MARKUP',
          rows: markups,
          chosen: charge.markup,
          choose: ({ id }) => change({ markup: id }),
        })
      : nothing,
  ];
}

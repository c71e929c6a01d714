/**
 * What work is charged at: a rate, a markup on it, and whether it is billed at all. The building has
 * defaults; the user's choice wins.
 */
import type { Building, Markup } from '../../buildings/building.ts';
import { byName } from '../../core/text/by-name.ts';

type Rate = Building['laborRates'][number];

export interface Charge {
  readonly isBillable: boolean;
  /** Undefined where the building has none at all. */
  readonly rate: Rate | undefined;
  readonly markup: Markup | undefined;
}

/** What the user has chosen, by id; null for the building's default. */
export interface ChosenCharge {
  readonly isBillable: boolean | null;
  readonly rate: string | null;
  readonly markup: string | null;
}

export const AS_PROPOSED: ChosenCharge = { isBillable: null, rate: null, markup: null };

/** The rates and markups to choose from, each after its row for no choice. */
export function chargesOf(building: Building | undefined) {
  const { laborRates = [], laborMarkups = [] } = building ?? {};
  const [none, ...markups] = laborMarkups;
  return { rates: laborRates, markups: none ? [none, ...markups.toSorted(byName)] : [] };
}

export function chargeOf(chosen: ChosenCharge, building: Building | undefined): Charge {
  const { rates, markups } = chargesOf(building);
  const rate = findCharge(rates, chosen.rate ?? building?.defaultLaborRate);
  return {
    isBillable: isBilled(chosen, building),
    rate,
    markup: findCharge(markups, chosen.markup ?? rate?.defaultMarkup),
  };
}

/** The proposed rate, and the markup that is proposed with the chosen one. */
export function proposedWith(
  chosen: ChosenCharge,
  building: Building | undefined,
): Partial<ChosenCharge> {
  const { rate } = chargeOf(AS_PROPOSED, building);
  const { markup } = chargeOf({ ...chosen, markup: null }, building);
  return { rate: rate?.id ?? null, markup: markup?.id ?? null };
}

export function isBilled(
  { isBillable }: Pick<ChosenCharge, 'isBillable'>,
  building: Building | undefined,
): boolean {
  return isBillable ?? building?.billableFlagDefault ?? true;
}

/**
 * The row with this id, or a tenant's own terms that replace the standard ones with this id. What is no
 * longer offered counts as not chosen: the first row.
 */
export function findCharge<Row extends Markup>(
  rows: readonly Row[],
  id: string | undefined,
): Row | undefined {
  return rows.find((row) => row.id === id || (id && row.defaultId === id)) ?? rows[0];
}

export function chooseRate(rate: Rate, { markup }: Charge): Partial<ChosenCharge> {
  return { rate: rate.id, markup: markupWith(rate, markup?.id ?? null) };
}

/** The default markup of a rate or a material; without one the chosen markup stays. */
export function markupWith({ defaultMarkup }: Rate, chosen: string | null): string | null {
  return defaultMarkup === '0' ? chosen : defaultMarkup;
}

export function chargeParameters({ isBillable, rate, markup }: Charge) {
  return {
    billable: isBillable || '',
    lcost: rate?.cost ?? 0,
    lrate: rate?.id ?? '0',
    chrg: markup?.id ?? '0',
  } as const;
}

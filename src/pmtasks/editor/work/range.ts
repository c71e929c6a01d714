/** Checks whether a meter reading is in its expected range. */
import { isNumber } from '../../../core/text/validators.ts';

interface Bounds {
  readonly minValue?: number | undefined;
  readonly maxValue?: number | undefined;
}

/** A reading without an upper bound may be any text, and an empty one is never out of range. */
export function isOutOfRange({ minValue = -Infinity, maxValue }: Bounds, entered: string): boolean {
  const value = entered.trim();
  if (maxValue === undefined || value === '') return false;
  return !isNumber(value) || Number(value) > maxValue || Number(value) < minValue;
}

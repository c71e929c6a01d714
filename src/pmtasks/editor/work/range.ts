/** Which meter readings lie out of the range that they should keep to. */

/** Whole or with a fraction; "12abc" and "0x10" are no readings of a meter. */
const NUMBER = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i;

interface Bounds {
  readonly minValue?: number | undefined;
  readonly maxValue?: number | undefined;
}

/** One without an upper bound may be any text, and none has to be entered. */
export function isOutOfRange({ minValue = -Infinity, maxValue }: Bounds, entered: string): boolean {
  const value = entered.trim();
  if (maxValue === undefined || value === '') return false;
  return !NUMBER.test(value) || Number(value) > maxValue || Number(value) < minValue;
}

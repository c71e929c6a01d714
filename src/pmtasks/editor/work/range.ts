/** Which meter readings lie out of the range that they should keep to. */
import { isNumber } from '../../../core/text/validators.ts';

interface Bounds {
  readonly minValue?: number | undefined;
  readonly maxValue?: number | undefined;
}

/** One without an upper bound may be any text, and none has to be entered. */
export function isOutOfRange({ minValue = -Infinity, maxValue }: Bounds, entered: string): boolean {
  const value = entered.trim();
  if (maxValue === undefined || value === '') return false;
  return !isNumber(value) || Number(value) > maxValue || Number(value) < minValue;
}

/** Spans of time: whole minutes inside, decimal hours to the hundredth on the wire, 07:30 to people. */

export function toFloatHours(minutes: number): number {
  return Math.round((minutes * 100) / 60) / 100;
}

export function fromFloatHours(hours: number): number {
  return Math.max(0, Math.round(hours * 60));
}

/** Such as 07:30, and 100:30 for more than four days. */
export function toHHMM(minutes: number): string {
  return [Math.floor(minutes / 60), minutes % 60]
    .map((part) => String(part).padStart(2, '0'))
    .join(':');
}

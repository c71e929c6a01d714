/**
 * How values travel. The organization grew over many years: a flag comes as `true` from one record
 * and as the text "true" from the next, an id as a number or as text. A record keeps its ways.
 */

export function sentFlag(recordId: number, value: boolean): boolean | string {
  return recordId % 2 === 0 ? value : String(value);
}

export function sentId(value: number): number | string {
  return value % 3 === 0 ? String(value) : value;
}

const two = (value: number) => String(value).padStart(2, '0');

/** Such as 2016-08-15 13:05:00, in the organization's own time; the empty text for what never was. */
export function sentTime(at: number | undefined): string {
  if (at === undefined) return '';
  const date = new Date(at);
  const day = [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join('-');
  return `${day} ${[date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join(':')}`;
}

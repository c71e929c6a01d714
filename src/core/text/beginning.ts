/** What people have written at length, cut to what a phone shows of it without pushing the rest off the screen. */

/** As much as stands in a row there. */
const ROW = /[^\n]{1,45}(?:\s|$)|\n|[^\n]{45}/g;
const FEW = 4;
/** Up to here nothing would be won. */
const SOME = 7;

/** The first rows of a long text; a short one whole. */
export function beginningOf(text: string): string {
  const rows = [...text.matchAll(ROW)];
  return rows.length > SOME ? `${text.slice(0, rows[FEW]!.index).trimEnd()}…` : text;
}

/** Shortens a long text to its first rows on a phone, so that it doesn't push all else off the screen. */

/** One row of text on a phone. */
const ROW = /[^\n]{1,45}(?:\s|$)|\n|[^\n]{45}/g;
const SHORTENED = 4;
/** In rows. A text that is hardly longer than its beginning stays whole. */
const LONGEST_WHOLE = 7;

/** The first rows of a long text, or all of a short one. */
export function beginningOf(text: string): string {
  const rows = [...text.matchAll(ROW)];
  return rows.length > LONGEST_WHOLE ? `${text.slice(0, rows[SHORTENED]!.index).trimEnd()}…` : text;
}

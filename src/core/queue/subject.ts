/** The record that a call is about, in the user's words. */
import { nameOfRecord } from '../strings/changes.ts';
import type { QueuedWrite } from './write.ts';

const LONGEST_QUOTE = 60;

/** Quotes the words on one line, shortened if necessary: “Valve shut”. */
export function quote(words: string): string {
  const line = words.trim().replaceAll(/\s+/g, ' ');
  return `“${line.length > LONGEST_QUOTE ? `${line.slice(0, LONGEST_QUOTE)}…` : line}”`;
}

/** Such as: work order 48201, incident “Theft, Floor 2”. '' for a call about no record. */
export function subjectOf({
  parameters,
  creates,
  displayName,
}: Pick<QueuedWrite, 'parameters' | 'creates' | 'displayName'>): string {
  const { fsbmt, subTT, sr, extMappingJSON } = parameters;
  const kind = nameOfRecord(fsbmt) ?? nameOfRecord(subTT);
  if (!kind) return '';
  if (displayName) return `${kind} ${quote(displayName)}`;
  // Its `sr` is the record that it was made from.
  if (creates) return kind;
  if (sr) return `${kind} ${String(sr)}`;
  return extMappingJSON ? `the ${kind} made on this phone` : '';
}

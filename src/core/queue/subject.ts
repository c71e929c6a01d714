/** What a write is about, as the user calls it. */
import { nameOfRecord } from '../strings/changes.ts';
import type { QueuedWrite } from './write.ts';

const LONGEST_QUOTE = 60;

/** “Valve shut”, on one line and not too long. */
export function quote(words: string): string {
  const line = words.trim().replaceAll(/\s+/g, ' ');
  return `“${line.length > LONGEST_QUOTE ? `${line.slice(0, LONGEST_QUOTE)}…` : line}”`;
}

/** Its record: work order 48201, or incident “Theft, Floor 2” where no screen shows its number. '' for none. */
export function subjectOf({
  parameters,
  creates,
  displayName,
}: Pick<QueuedWrite, 'parameters' | 'creates' | 'displayName'>): string {
  const { fsbmt, subTT, sr, extMappingJSON } = parameters;
  const kind = nameOfRecord(fsbmt) ?? nameOfRecord(subTT);
  if (!kind) return '';
  if (displayName) return `${kind} ${quote(displayName)}`;
  // What it names besides is the record that it came of.
  if (creates) return kind;
  if (sr) return `${kind} ${String(sr)}`;
  return extMappingJSON ? `the ${kind} made on this phone` : '';
}

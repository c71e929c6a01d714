/** How an impairment stands, in the same colours in the list and on its own screen. */
import type { Badge, Tone } from '../kit/views/rows.ts';

const TONES: Readonly<Record<string, Tone>> = { Open: 'good', Extended: 'good', Overdue: 'bad' };

export function statusBadge(status: string): Badge {
  const tone = TONES[status];
  return { label: status, ...(tone && { tone }) };
}

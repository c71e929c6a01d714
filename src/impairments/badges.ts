/** How an impairment stands, in the same colours in the list and on its own screen. */
import { deadline, type Badge, type Tone } from '../kit/views/rows.ts';
import { mayExtend, type ImpairmentRow } from './impairment.ts';

const TONES: Readonly<Record<string, Tone>> = { Open: 'good', Extended: 'good', Overdue: 'bad' };

/** While it is out of service, also how long there is to bring it back. */
export function badgesOf(impairment: ImpairmentRow, now: number): readonly Badge[] {
  const { status, estimatedDateRestored } = impairment;
  const tone = TONES[status];
  return [
    { label: status, ...(tone && { tone }) },
    ...(mayExtend(impairment) && estimatedDateRestored
      ? [deadline('Restore', estimatedDateRestored, now)]
      : []),
  ];
}

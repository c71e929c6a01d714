/** The badges of an impairment's status, the same in the list and on its own screen. */
import { deadline, type Badge, type Tone } from '../kit/views/rows.ts';
import { mayExtend, type ImpairmentRow } from './impairment.ts';

const TONES: Readonly<Record<string, Tone>> = { Open: 'good', Extended: 'good', Overdue: 'bad' };

/** While a system is out of service, a second badge says how much time is left to restore it. */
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

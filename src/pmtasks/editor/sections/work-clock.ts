import { timerSection } from '../../../timer/timer-section.ts';
import { offersOf } from '../offers.ts';
import type { MakeSection } from '../section.ts';

export const workClock: MakeSection = timerSection({
  module: 'pms',
  name: 'PM',
  words: { record: 'the PM', timer: 'Work Order', short: 'WO' },
  mayStart: (props) => offersOf(props).start,
  isHeld: () => false,
  begin: () => undefined,
});

import { timerSection } from '../../../timer/timer-section.ts';
import { offersOf } from '../offers.ts';
import type { MakeSection } from '../section.ts';

export const workClock: MakeSection = timerSection({
  module: 'inspections',
  name: 'Insp',
  words: { record: 'the Inspection', timer: 'Inspection', short: 'task' },
  mayStart: (props) => offersOf(props).start,
  isHeld: () => false,
  begin: () => undefined,
  isNeverBilled: true,
});

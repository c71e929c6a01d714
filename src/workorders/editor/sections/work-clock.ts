import { timerSection } from '../../../timer/timer-section.ts';
import { arrive } from '../changes.ts';
import { offersOf } from '../offers.ts';
import type { MakeSection } from '../section.ts';

export const workClock: MakeSection = timerSection({
  module: 'workorders',
  name: 'Wo',
  words: { record: 'the work order', timer: 'Work Order', short: 'WO' },
  mayStart: (scene) => offersOf(scene).start,
  isHeld: ({ isHeld }) => isHeld,
  begin: ({ hasArrived }) => (hasArrived ? undefined : arrive()),
});

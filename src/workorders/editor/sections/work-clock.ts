import { sayDeadline } from '../../../core/text/deadlines.ts';
import { timerSection } from '../../../timer/timer-section.ts';
import { isOverdue } from '../../badges.ts';
import { arrive } from '../changes.ts';
import { offersOf } from '../offers.ts';
import type { MakeSection } from '../section.ts';

export const workClock: MakeSection = timerSection({
  module: 'workorders',
  name: 'Wo',
  words: { record: 'the work order', timer: 'Work Order', short: 'WO' },
  mayStart: (props) => offersOf(props).start,
  isHeld: ({ isHeld }) => isHeld,
  overdue({ record: order, now }) {
    const late = order.targetThresholdArray.find(
      (target) => !target.hasBeenMet && isOverdue(target, order, now),
    );
    return late && `${late.requirement} ${sayDeadline(late.dueDate, now)}`;
  },
  begin: ({ hasArrived }) => (hasArrived ? undefined : arrive()),
});

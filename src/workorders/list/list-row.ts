/** The row of a work order in a list: what, where, how urgent and by when. */
import { sayPlace } from '../../buildings/place.ts';
import { formatDate, formatTime, parseQorDate } from '../../core/text/dates.ts';
import { getPMO } from '../../core/session/session.ts';
import { row } from '../../kit/views/rows.ts';
import type { RowProps } from '../../records/list/list.ts';
import { keysOf } from '../../records/reference.ts';
import type { Status } from '../../timer/clock.ts';
import { clockBadges } from '../../timer/marked.ts';
import { badgesOf } from '../badges.ts';
import { workOrders } from '../repository.ts';
import type { RowWithStatus } from '../work-order.ts';

export function listRow(
  order: RowWithStatus & { readonly clock?: Status },
  index: number,
  { now, unsentBadges }: RowProps,
  open: () => unknown,
) {
  const { mustAcknowledge } = getPMO();
  const created = parseQorDate(order.dateCreated);
  return row({
    id: `woli_${index}`,
    title: order.categoryIssue,
    lines: [order.buildingName, sayPlace(order), order.contactOrg],
    when: created ? ['Created', formatDate(created), formatTime(created)] : [],
    badges: [
      ...clockBadges(order.clock),
      ...badgesOf(order, { mustAcknowledge, now }),
      ...unsentBadges(keysOf(workOrders.key, order)),
    ],
    isCritical: order.alert,
    open,
  });
}

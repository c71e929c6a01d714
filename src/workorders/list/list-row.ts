/** A work order in a list: what, where, how urgent and by when, without being opened. */
import { formatDate, formatTime, parseQorDate } from '../../core/text/dates.ts';
import { currentPage } from '../../kit/pages.ts';
import { row, WAITING } from '../../kit/views/rows.ts';
import { checkForServerUpdates } from '../../sync/on-demand/check.ts';
import { badgesOf } from '../badges.ts';
import { openWorkOrder } from '../editor/open.ts';
import { workOrders } from '../repository.ts';
import type { WorkOrderRow } from '../work-order.ts';

interface Scene {
  readonly mustAcknowledge: boolean;
  readonly now: number;
  /** The keys of records with changes that wait to be sent. */
  readonly unsent: ReadonlySet<string>;
}

export function listRow(order: WorkOrderRow, place: number, scene: Scene) {
  const created = parseQorDate(order.dateCreated);
  const isUnsent = scene.unsent.has(workOrders.key(order.serviceRequestId));
  return row({
    id: `woli_${place}`,
    title: order.categoryIssue,
    lines: [order.buildingName, placeOf(order), order.contactOrg],
    when: created ? [formatDate(created), formatTime(created)] : [],
    badges: [...badgesOf(order, scene), ...(isUnsent ? [WAITING] : [])],
    isCritical: order.alert,
    async open() {
      await checkForServerUpdates('workorders');
      // That may take a while, and they may have gone elsewhere.
      if (currentPage() === 'pageWOList') await openWorkOrder(order.serviceRequestId);
    },
  });
}

/** Such as 200 / 2:Kitchen. */
export function placeOf({ suite, floor, location }: WorkOrderRow): string {
  return (suite && `${suite} / `) + [floor, location].filter(Boolean).join(':');
}

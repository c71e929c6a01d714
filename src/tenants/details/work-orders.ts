/** The Work Orders tab: the tenant's open work orders. A tap opens one, and Back leads here again. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { mayCreateWorkOrders } from '../../core/session/session.ts';
import { tap } from '../../kit/controls/binding.ts';
import { icon } from '../../kit/views/icons.ts';
import { CRITICAL, row } from '../../kit/views/rows.ts';
import { isOpenableFromHere, moduleNamed, open } from '../../records/modules.ts';
import { createWorkOrder } from '../../records/new-work-order.ts';
import { addOrder } from '../repository.ts';
import { decodeOrder, type TenantOrder } from '../tenant.ts';
import { criticalFilter, showAllButton, filteredRows } from './critical-filter.ts';
import { recency } from './recency.ts';
import type { Props } from './props.ts';
import { shortList } from './short-list.ts';

export function workOrders(props: Props): TemplateResult {
  const { tenant, building, known, view, unknown } = props;
  const shown = filteredRows(known.workOrders, 'showAllWO', view);
  const isUnknown = unknown !== undefined && shown.length === 0;
  const create = () =>
    createWorkOrder(
      {
        buildingId: building.id,
        tenantId: tenant.id,
        opener: { module: 'tenantcenter', id: `${tenant.id}_${building.id}` },
      },
      (created) => addOrder(decodeOrder(created), tenant.id, building.id),
    );
  return html`<header class="block-top">
      <h2 id="wosActiveCount">
        ${isUnknown ? 'Work Orders' : titleOf(shown.length, view.showAllWO)}
      </h2>
      ${criticalFilter('woTenantFilter', 'showAllWO', known.workOrders, props)}
      ${
        mayCreateWorkOrders()
          ? html`<button id="newWO3" @click=${tap(create)}>
              ${icon('add', 'New Work Order')}
            </button>`
          : nothing
      }
    </header>
    ${isUnknown ? unknown : showAllButton('showAllWO', known.workOrders, props)}
    ${shortList(
      {
        id: 'tenantDetWOListContent',
        rows: shown,
        idOf: ({ serviceRequestId }) => serviceRequestId,
        row: (order) => orderRow(order, props),
      },
      props,
    )}`;
}

function titleOf(count: number, isAll: boolean): string {
  if (count > 0) return `${isAll ? 'All' : 'Critical'} (${count})`;
  return `No ${isAll ? '' : 'Critical '}Work Orders (0)`;
}

function orderRow(order: TenantOrder, { now, unsent }: Props): TemplateResult {
  const { serviceRequestId: id, categoryIssue, assignedTo, dateCreated, alert } = order;
  const key = moduleNamed('workorders')?.records?.key(id) ?? '';
  return row({
    title: categoryIssue,
    lines: [assignedTo && `FOR: ${assignedTo}`],
    when: recency(dateCreated, now),
    badges: [...(alert ? [CRITICAL] : []), ...unsent.badges([key])],
    isCritical: alert,
    open: isOpenableFromHere('workorders')
      ? () => open('workorders', id, { backHere: true })
      : undefined,
  });
}

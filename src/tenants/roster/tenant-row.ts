/** The row of a tenant in the roster. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { row, type Badge } from '../../kit/views/rows.ts';
import { hint } from '../guide.ts';
import { mood } from '../mood.ts';
import type { Tenant } from '../tenant.ts';

export function tenantRow(tenant: Tenant, index: number, open: () => unknown): TemplateResult {
  const alerts = alertsOf(tenant);
  return html`${
    index === 0
      ? html`<li class="guide">
          ${hint(
            'Tenant Satisfaction Rating',
            'Total Number of Work Orders',
            'Tenant Name. When red, there are active alerts for a critical or stale Work Order, expiring COI, or an upcoming Lease renewal',
          )}
        </li>`
      : nothing
  }
  ${row({
    id: `tenant_${index}`,
    sign: mood(tenant),
    title: tenant.name,
    lines: [count(tenant.workOrders, 'work order')],
    badges: alerts,
    isCritical: alerts.length > 0,
    open,
  })}`;
}

/** The reasons for which the name is red. */
function alertsOf({ criticalWorkOrders, criticalCois, criticalLeases }: Tenant): Badge[] {
  const alerts: readonly (readonly [number: number, label: string])[] = [
    [criticalWorkOrders, count(criticalWorkOrders, 'critical work order')],
    [criticalCois, count(criticalCois, 'expiring COI')],
    [criticalLeases, count(criticalLeases, 'upcoming lease')],
  ];
  return alerts.flatMap(([number, label]) =>
    number === 0 ? [] : { label, icon: 'flag', tone: 'bad' },
  );
}

const count = (number: number, noun: string) => `${number} ${noun}${number === 1 ? '' : 's'}`;

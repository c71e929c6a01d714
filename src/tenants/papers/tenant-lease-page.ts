/** The page of a lease: its dates and rent, and a button that opens the document. */
import { html, render } from 'lit-html';
import { getPMO } from '../../core/session/session.ts';
import { sayDay } from '../../core/text/dates.ts';
import { getDOM, tap } from '../../kit/controls/binding.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { fact } from '../../kit/views/facts.ts';
import { badge } from '../../kit/views/rows.ts';
import { openFile } from '../../photos/gallery/open-file.ts';
import type { Lease, Tenant } from '../tenant.ts';
import { formatMoney } from './expiry.ts';
import { LEASE, sayStatus } from './status.ts';
import markup from './tenant-lease-page.html?raw';
import './papers.css';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageTenantLease: { readonly tenant: Tenant; readonly lease: Lease };
  }
}

export function pageTenantLeaseLoaded({
  args: { tenant, lease },
}: OpenPage<'pageTenantLease'>): void {
  const { title, status, dateStart, dateEnd, annualRent, documents } = lease;
  render(
    html`<section class="card paper">
      <h2 id="lblLeaseTitle">${title}</h2>
      <div id="leaseStatus">${badge(sayStatus(status, LEASE))}</div>
      <dl class="facts">
        ${fact(getPMO().referToTenantAs.toUpperCase(), tenant.name, 'lblLeaseTenant')}
        ${fact('START DATE', sayDay(dateStart), 'lblLeaseStartDate')}
        ${fact('END DATE', sayDay(dateEnd), 'lblLeaseEndDate')}
        ${fact('ANNUAL RENT', `$${formatMoney(annualRent)}`, 'lblLeaseARent')}
      </dl>
    </section>`,
    getDOM('tenantDetLeasePreview'),
  );
  const [paper] = documents;
  if (!paper) return;
  render(
    html`<button class="main" id="btnOpenLease" @click=${tap(() => openFile(paper))}>
      View Lease
    </button>`,
    getDOM('tenantDetLeaseActions'),
  );
}

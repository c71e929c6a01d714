/** The Dashboard tab: a summary of the tenant, and buttons for a note and a photo. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { sayPlace } from '../../buildings/place.ts';
import { tap } from '../../kit/controls/binding.ts';
import { transition } from '../../kit/pages.ts';
import { icon } from '../../kit/views/icons.ts';
import type { Badge } from '../../kit/views/rows.ts';
import { guideTitle, hint } from '../guide.ts';
import { mood, sayMood } from '../mood.ts';
import { certificateBadge, leaseBadge } from '../papers/badges.ts';
import { CERTIFICATE, LEASE, sayStatus } from '../papers/status.ts';
import { callLink } from './call-link.ts';
import type { Props } from './props.ts';

export function dashboard(props: Props, takeNote: () => unknown): TemplateResult {
  const { tenant, addPhoto } = props;
  return html`${guideTitle('dashboardHelpOverlay', 'Tenant Dashboard Functions')}
    <section class="card tenant-top">
      <div id="satBlock">${hint('Tenant Satisfaction')}${mood(tenant)}${sayMood(tenant)}</div>
      <div id="dashboardTenantData">
        ${hint('Tenant')}
        ${tenant.suite ? html`<span>${icon('pin')} ${sayPlace(tenant)}</span>` : nothing}
        ${tenant.phone ? callLink(tenant.phone, html`${icon('phone')}${tenant.phone}`) : nothing}
      </div>
    </section>
    ${hint('Critical items for this tenant:')}
    <div class="glances">${criticalOrders(props)}${certificates(props)}${leases(props)}</div>
    <button class="main" id="btnTdAddNote" @click=${tap(takeNote)}>
      ${icon('comment')}Take a Note
    </button>
    <button id="btnAddPhotoTdDashboard" @click=${tap(addPhoto)}>
      ${icon('camera')}Add a Photo
    </button>`;
}

/** Shown while the tenant's data is not on the device. */
const UNKNOWN: Badge = { label: 'Not known', icon: 'help' };

function criticalOrders({ known, changeView }: Props): TemplateResult {
  const count = known.workOrders.filter(({ alert }) => alert).length;
  const none: Badge = known.isRead ? { label: 'None', icon: 'check', tone: 'good' } : UNKNOWN;
  return glance(
    'dashboardWorkOrders',
    'Critical Work Orders',
    count > 0 ? { label: String(count), icon: 'flag', tone: 'bad' } : none,
    () => changeView({ tab: 'tenantDetWO', showAllWO: count === 0, most: {} }),
  );
}

function certificates({ tenant, building, known, changeView }: Props): TemplateResult {
  const { status, paper, isCritical } = certificateBadge(known.certificates, tenant);
  return glance(
    'dashboardCoi',
    'COI',
    known.isRead ? sayStatus(status, CERTIFICATE) : UNKNOWN,
    () =>
      paper
        ? transition('pageTenantCoi', { tenant, building, certificate: paper })
        : changeView({ tab: 'tenantDetDocs', showAllCOI: !isCritical, most: {} }),
  );
}

function leases({ tenant, known, changeView }: Props): TemplateResult {
  const { status, paper, isCritical } = leaseBadge(known.leases);
  return glance('dashboardLease', 'Lease', known.isRead ? sayStatus(status, LEASE) : UNKNOWN, () =>
    paper
      ? transition('pageTenantLease', { tenant, lease: paper })
      : changeView({ tab: 'tenantDetDocs', showAllLeases: !isCritical, most: {} }),
  );
}

function glance(id: string, title: string, state: Badge, open: () => unknown): TemplateResult {
  return html`<button id=${id} class="glance ${state.tone ?? ''}" @click=${tap(open)}>
    ${icon(state.icon!)}<strong>${state.label}</strong><span>${title}</span>
  </button>`;
}

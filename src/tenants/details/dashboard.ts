/** A tenant at a glance, and the two things that are most often done on the way. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { tap } from '../../kit/controls/binding.ts';
import { transition } from '../../kit/pages.ts';
import { icon } from '../../kit/views/icons.ts';
import type { Badge } from '../../kit/views/rows.ts';
import { guideTitle, hint } from '../guide.ts';
import { mood, sayMood } from '../mood.ts';
import { certificateBadge, leaseBadge } from '../papers/badges.ts';
import { CERTIFICATE, LEASE, sayStatus } from '../papers/status.ts';
import { callLink } from './call-link.ts';
import type { Scene } from './scene.ts';

export function dashboard(scene: Scene, takeNote: () => unknown): TemplateResult {
  const { tenant, building, known, look, addPhoto } = scene;
  const critical = known.workOrders.filter(({ alert }) => alert).length;
  const certificate = certificateBadge(known.certificates, tenant);
  const lease = leaseBadge(known.leases);
  return html`${guideTitle('dashboardHelpOverlay', 'Tenant Dashboard Functions')}
    <section class="card tenant-top">
      <div id="satBlock">${hint('Tenant Satisfaction')}${mood(tenant)}${sayMood(tenant)}</div>
      <div id="dashboardTenantData">
        ${hint('Tenant')}
        ${tenant.suite ? html`<span>${icon('pin')} ${tenant.suite}</span>` : nothing}
        ${tenant.phone ? html`<span>${icon('phone')} ${callLink(tenant.phone)}</span>` : nothing}
      </div>
    </section>
    ${hint('Critical items for this tenant:')}
    <div class="glances">
      ${glance(
        'dashboardWorkOrders',
        'Critical Work Orders',
        critical > 0
          ? { label: String(critical), icon: 'flag', tone: 'bad' }
          : { label: 'None', icon: 'check', tone: 'good' },
        () => look({ tab: 'tenantDetWO', showAllWO: critical === 0, most: {} }),
      )}
      ${glance('dashboardCoi', 'COI', sayStatus(certificate.status, CERTIFICATE), () =>
        certificate.paper
          ? transition('pageTenantCoi', { tenant, building, certificate: certificate.paper })
          : look({ tab: 'tenantDetDocs', showAllCOI: !certificate.isCritical, most: {} }),
      )}
      ${glance('dashboardLease', 'Lease', sayStatus(lease.status, LEASE), () =>
        lease.paper
          ? transition('pageTenantLease', { tenant, lease: lease.paper })
          : look({ tab: 'tenantDetDocs', showAllLeases: !lease.isCritical, most: {} }),
      )}
    </div>
    <button class="main" id="btnTdAddNote" @click=${tap(takeNote)}>
      ${icon('comment')}Take a Note
    </button>
    <button id="btnAddPhotoTdDashboard" @click=${tap(addPhoto)}>
      ${icon('camera')}Add a Photo
    </button> `;
}

function glance(id: string, title: string, state: Badge, open: () => unknown): TemplateResult {
  return html`<button id=${id} class="glance ${state.tone ?? ''}" @click=${tap(open)}>
    ${icon(state.icon!)}<strong>${state.label}</strong><span>${title}</span>
  </button>`;
}

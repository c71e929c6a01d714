/** The page of a certificate of insurance: what it covers, for how much and until when. */
import { html, nothing, render } from 'lit-html';
import { getPMO } from '../../core/session/session.ts';
import { sayDay } from '../../core/text/dates.ts';
import type { Named } from '../../core/text/decode.ts';
import { getDOM } from '../../kit/controls/binding.ts';
import { onMinute } from '../../kit/minutes.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { fact } from '../../kit/views/facts.ts';
import { badge } from '../../kit/views/rows.ts';
import type { Certificate, Tenant } from '../tenant.ts';
import { daysUntil, formatMoney } from './expiry.ts';
import { CERTIFICATE, sayStatus } from './status.ts';
import markup from './tenant-coi-page.html?raw';
import './papers.css';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageTenantCoi: {
      readonly tenant: Tenant;
      readonly building: Named;
      readonly certificate: Certificate;
    };
  }
}

export function pageTenantCoiLoaded({
  args: { tenant, building, certificate },
  signal,
}: OpenPage<'pageTenantCoi'>): void {
  const { title, status, coverages } = certificate;
  const isPast = (day: string) => (daysUntil(day, Date.now()) ?? 0) < 0;
  const draw = () =>
    render(
      html`<section class="card paper">
          <h2>${title}</h2>
          <div id="coiStatus">${badge(sayStatus(status, CERTIFICATE))}</div>
          <dl class="facts">
            ${fact(getPMO().referToTenantAs.toUpperCase(), tenant.name, 'lblCoiTenant')}
            ${fact(getPMO().referToBuildingAs.toUpperCase(), building.name, 'lblCoiBuilding')}
          </dl>
        </section>
        ${
          coverages.length > 0
            ? html`<div class="card" id="divCoiComponents">
                <table id="tblCoi">
                  <thead>
                    <tr>
                      <th>Name</th>
                      <th>Expires</th>
                      <th>Amount</th>
                    </tr>
                  </thead>
                  <tbody>
                    ${coverages.map(
                      ({ name, expires, amount }) =>
                        html`<tr>
                          <td>${name}</td>
                          <td class=${isPast(expires) ? 'past' : nothing}>${sayDay(expires)}</td>
                          <td>$${formatMoney(amount)}</td>
                        </tr>`,
                    )}
                  </tbody>
                </table>
              </div>`
            : nothing
        }`,
      getDOM('tenantDetCoiPreview'),
    );
  draw();
  onMinute(draw, signal);
}

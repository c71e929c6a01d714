/** The ways to reach tenants: a message to many, an announcement, or a photo for a gallery. */
import { atSupport } from '../../core/session/config.ts';
import { nalert } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { render } from 'lit-html';
import type { RefusedChange } from '../../core/queue/queue.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { transition, type Visit } from '../../kit/pages.ts';
import { sayChange } from '../../kit/say-change.ts';
import { whileUserWaits } from '../../kit/turns.ts';
import { refusedRows } from '../../records/refused-rows.ts';
import { Unsent } from '../../records/unsent.ts';
import { refreshIndicator } from '../../records/refresh-indicator.ts';
import { quietly } from '../../sync/engine/failure.ts';
import { renewTenantSites, tenantSites } from '../sites.ts';
import markup from './tenant-com-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageTenantCom: void;
  }
}

export function pageTenantComLoaded(): void {
  bindEvent('btnSendBroadcastMes', 'click', () => transition('pageSendBroadcastMes'));
  bindEvent('btnPostAnnouncement', 'click', () => transition('pagePostAnnouncement'));
  bindEvent('btnPostPhotoToBuilding', 'click', openGalleries);
}

export function pageTenantComShown({ signal }: Visit<'pageTenantCom'>): void {
  refreshIndicator('refreshIndicatorTenantComList', 'tenantcommunication', signal);
  void quietly(renewTenantSites());
  const [holder, unsent] = [getDOM('refusedMessages'), new Unsent()];
  const isMessage = ({ write }: RefusedChange) => write.module_name === 'tenantcommunication';
  const draw = () =>
    render(
      refusedRows(unsent.refused.filter(isMessage), (change) => ({ title: sayChange(change) })),
      holder,
    );
  unsent.follow(draw, signal);
}

async function openGalleries(): Promise<void> {
  // On a new phone the sites may not be loaded yet.
  if (!(await tenantSites.read())) await whileUserWaits(renewTenantSites);
  const sites = await tenantSites.read();
  if (!sites) await nalert(STRINGS.REQUIRES_NETWORK);
  else if (sites.length > 0) await transition('pagePostPhotoToGallery');
  else await nalert(STRINGS.NO_SITE1 + atSupport() + STRINGS.NO_SITE2);
}

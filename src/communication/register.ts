/** Registers the communication with tenants. */
import { STRINGS } from '../core/strings/strings.ts';
import { registerPages, transition } from '../kit/pages.ts';
import { registerModule } from '../records/modules.ts';
import { followMessages } from './arrival.ts';
import { loadKelmira } from './sites.ts';
import { communicationTile } from './tile.ts';

export function registerCommunication(): void {
  registerPages({
    pageTenantCom: () => import('./menu/tenant-com-page.ts'),
    pageSendBroadcastMes: () => import('./broadcast/send-broadcast-mes-page.ts'),
    pageCreateMessage: () => import('./broadcast/create-message-page.ts'),
    pageAddEmailAddres: () => import('./broadcast/add-email-addres-page.ts'),
    pagePostAnnouncement: () => import('./announcement/post-announcement-page.ts'),
    pagePostPhotoToGallery: () => import('./gallery/post-photo-to-gallery-page.ts'),
  });
  registerModule({
    tile: communicationTile,
    open: () => transition('pageTenantCom'),
    loaders: { loadKelmira },
    // The module's menu page loads the sites itself.
    refresh: { text: STRINGS.SYNC_KELMIRA, loaders: [] },
  });
  followMessages();
}

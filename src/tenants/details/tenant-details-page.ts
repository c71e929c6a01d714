/** The page of a tenant. */
import { html, render, type TemplateResult } from 'lit-html';
import { onQueue } from '../../core/queue/queue.ts';
import type { Named } from '../../core/text/decode.ts';
import { getDOM, show } from '../../kit/controls/binding.ts';
import { draft } from '../../kit/drafts.ts';
import { onMinute } from '../../kit/minutes.ts';
import { say, sayAloud } from '../../kit/news.ts';
import { ask, onTransition, transition, type OpenPage, type Visit } from '../../kit/pages.ts';
import { turn } from '../../kit/turns.ts';
import { withRefused } from '../../photos/pending-photos.ts';
import { Fetching } from '../../records/list/fetching.ts';
import { trackPosition } from '../../records/position/position.ts';
import { withRefusedLinks } from '../../records/refused-rows.ts';
import { Unsent } from '../../records/unsent.ts';
import { watch } from '../../records/watch.ts';
import { quietly } from '../../sync/engine/failure.ts';
import { keepFresh } from '../../sync/engine/fresh.ts';
import { offerGuide } from '../guide.ts';
import { NO_NOTE, withRefusedNotes } from '../notes.ts';
import { savePhoto } from '../photos.ts';
import { invalidateTenant, renewTenant } from '../renew.ts';
import { tenancy, tenantKey, type Tenancy, type TenantPart } from '../repository.ts';
import { decodeOrder, type Tenant } from '../tenant.ts';
import { contacts } from './contacts.ts';
import { dashboard } from './dashboard.ts';
import { documents } from './documents.ts';
import { noteEditor } from './note-editor.ts';
import { notes } from './notes.ts';
import { INITIAL_VIEW, type Props, type Tab, type View } from './props.ts';
import { labelOf, tabs } from './tabs.ts';
import markup from './tenant-details-page.html?raw';
import { workOrders } from './work-orders.ts';
import './tenant-details-page.css';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageTenantDetails: { readonly tenant: Tenant; readonly building: Named };
  }
}

const NOTE_IDS = { field: 'txtSaveNote', meeting: 'chkMeetingNote2', save: 'btnTdSaveNote' };

export async function pageTenantDetailsLoaded({
  page,
  args: { tenant, building },
  signal,
}: OpenPage<'pageTenantDetails'>): Promise<void> {
  getDOM('dashboardHeader').textContent = tenant.name;
  getDOM('tenantBuilding').textContent = building.name;
  const [help, spinner] = [getDOM('dashboardHelpIcon'), getDOM('tdLoading')];
  const [content, footer] = [getDOM('tenantDetails'), getDOM('tenantDetailsFooter')];
  offerGuide(page, help);

  const refusedOf = (part: TenantPart) =>
    unsent.refusedOf([tenantKey(part, tenant.id, building.id)]);
  const draftKey = `tenant_${tenant.id}_${building.id}`;
  const typed = await draft(`${draftKey}_note`, NO_NOTE, signal);
  const editor = { tenant, buildingId: building.id, typed };
  // Not while another page covers this one: the tenant is read when the user is back.
  const renew = async () => page.isConnected && renewTenant(tenant.id, building.id);
  const fetching = new Fetching({ noun: 'tenant details', renew }, draw);
  let view = INITIAL_VIEW;
  let known: Tenancy | undefined;
  const unsent = new Unsent();

  const blocks: Readonly<Record<Tab, (props: Props) => TemplateResult>> = {
    tenantDetInfo: (props) => dashboard(props, () => transition('pageTakeNote', editor)),
    tenantDetWO: workOrders,
    tenantDetContacts: contacts,
    tenantDetDocs: documents,
    tenantDetNotes: (props) => notes(props, noteEditor(editor, NOTE_IDS, 'Save New Note', draw)),
  };

  function draw(): void {
    if (!known || signal.aborted) return;
    const { tab } = view;
    const unknown = known.isRead ? undefined : fetching.state;
    const props = {
      tenant,
      building,
      known: {
        ...known,
        workOrders: withRefusedLinks(known.workOrders, refusedOf('tenantWO'), decodeOrder),
        notes: withRefusedNotes(known.notes, refusedOf('tenantNotes')),
        documents: withRefused(known.documents, unsent.refused),
      },
      unknown,
      now: Date.now(),
      unsent,
      view,
      changeView,
      addPhoto,
    };
    render(html`<div class="tenant-block" id="${tab}Block">${blocks[tab](props)}</div>`, content);
    render(tabs(props), footer);
    show(help, tab === 'tenantDetInfo');
    show(spinner, fetching.isUnderWay && known.isRead);
  }

  function changeView(changes: Partial<View>): void {
    const previous = view;
    view = { ...view, ...changes };
    draw();
    if (view.tab === previous.tab) return;
    page.scrollTop = 0;
    turn();
    sayAloud(`${labelOf(view.tab)} shown`);
    // The focused button may have disappeared with its tab.
    if (document.activeElement === document.body) page.querySelector('h1')!.focus();
  }

  async function addPhoto(): Promise<void> {
    await ask('pagePhotoOverlay', {
      draftKey: `${draftKey}_photo`,
      asksForTenants: false,
      async keep(photo, alongside) {
        await savePhoto(tenant, building.id, photo, alongside);
        say('Photo saved');
      },
    });
  }

  onTransition(() => page.isConnected && void quietly(fetching.renew()), signal);
  onQueue(({ type }) => type === 'sent' && invalidateTenant(tenant.id, building.id), signal);
  onMinute(draw, signal);
  unsent.follow(draw, signal);
  const showKnown = (latest: Tenancy) => {
    known = latest;
    draw();
  };
  await watch(tenancy(tenant.id, building.id), showKnown, signal);
  await keepFresh(fetching.renew, signal, () => true);
}

export function pageTenantDetailsShown({ signal }: Visit<'pageTenantDetails'>): void {
  trackPosition(signal);
}

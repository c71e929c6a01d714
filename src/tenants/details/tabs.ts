/** The five tabs of a tenant's page, each with its number of entries. */
import { html, nothing } from 'lit-html';
import { icon, type IconName } from '../../kit/views/icons.ts';
import { hint } from '../guide.ts';
import type { Props, Tab } from './props.ts';

interface Counted {
  readonly label: string;
  readonly sign: IconName;
  readonly countId?: string;
  readonly count?: (known: Props['known']) => number;
}

const TABS: Readonly<Record<Tab, Counted>> = {
  tenantDetInfo: { label: 'Dashboard', sign: 'home' },
  tenantDetWO: {
    label: 'Work Orders',
    sign: 'wrench',
    countId: 'wosCount',
    count: ({ workOrders }) => workOrders.length,
  },
  tenantDetContacts: {
    label: 'Contacts',
    sign: 'people',
    countId: 'contactsCount',
    count: ({ contacts }) => contacts.length,
  },
  tenantDetDocs: {
    label: 'Documents',
    sign: 'document',
    countId: 'docsCount',
    count: ({ leases, certificates, documents }) =>
      leases.length + certificates.length + documents.length,
  },
  tenantDetNotes: {
    label: 'Notes',
    sign: 'comment',
    countId: 'notesCount',
    count: ({ notes }) => notes.length,
  },
};

export const labelOf = (tab: Tab): string => TABS[tab].label;

export function tabs({ known, view, changeView }: Props): readonly unknown[] {
  const buttons = (Object.keys(TABS) as Tab[]).map((tab) => {
    const { label, sign, countId, count } = TABS[tab];
    return html`<button
      class="tab"
      id=${tab}
      aria-current=${tab === view.tab ? 'true' : nothing}
      @click=${() => changeView({ tab })}
    >
      ${icon(sign)}<span>${label}</span>
      ${count ? html`<span class="count" id=${countId}>${count(known) || nothing}</span>` : nothing}
    </button>`;
  });
  const isGuided = view.tab === 'tenantDetInfo';
  // Without a hint, `nothing` keeps its place. Otherwise each button would become the next one, and the focus
  // would move.
  return [isGuided ? hint('Workorders, contacts, documents and notes') : nothing, ...buttons];
}

/** What the tabs of a tenant's page draw from, and how the user looks at it. */
import type { TemplateResult } from 'lit-html';
import type { Named } from '../../core/text/decode.ts';
import type { Unsent } from '../../records/unsent.ts';
import type { ShownNote } from '../notes.ts';
import type { Tenancy } from '../repository.ts';
import type { Tenant } from '../tenant.ts';

/** What there is of a tenant, with what the server has refused of it. */
type Known = Omit<Tenancy, 'notes'> & { readonly notes: readonly ShownNote[] };

export interface Props {
  readonly tenant: Tenant;
  readonly building: Named;
  readonly known: Known;
  /** Stands in the place of an empty list while nobody knows whether it is one. */
  readonly unknown: TemplateResult | undefined;
  /** In milliseconds since 1970. */
  readonly now: number;
  readonly unsent: Unsent;
  readonly view: View;
  readonly look: (changes: Partial<View>) => void;
  readonly addPhoto: () => Promise<unknown>;
}

export type Tab =
  | 'tenantDetInfo'
  | 'tenantDetWO'
  | 'tenantDetContacts'
  | 'tenantDetDocs'
  | 'tenantDetNotes';

export interface View {
  readonly tab: Tab;
  /** Or only the critical ones. */
  readonly showAllWO: boolean;
  readonly showAllCOI: boolean;
  readonly showAllLeases: boolean;
  /** Rows on screen at most, of the lists that the user has made longer. */
  readonly most: Readonly<Record<string, number>>;
}

export const AT_FIRST: View = {
  tab: 'tenantDetInfo',
  showAllWO: true,
  showAllCOI: true,
  showAllLeases: true,
  most: {},
};

/** What the tabs of a tenant's page are drawn from, with the user's choices there. */
import type { TemplateResult } from 'lit-html';
import type { Named } from '../../core/text/decode.ts';
import type { Unsent } from '../../records/unsent.ts';
import type { ShownNote } from '../notes.ts';
import type { Tenancy } from '../repository.ts';
import type { Tenant } from '../tenant.ts';

/** The tenant's data, including refused notes. */
type Known = Omit<Tenancy, 'notes'> & { readonly notes: readonly ShownNote[] };

export interface Props {
  readonly tenant: Tenant;
  readonly building: Named;
  readonly known: Known;
  /** Shown instead of an empty list while the data isn't loaded: there may be rows on the server. */
  readonly unknown: TemplateResult | undefined;
  /** In milliseconds since 1970. */
  readonly now: number;
  readonly unsent: Unsent;
  readonly view: View;
  readonly changeView: (changes: Partial<View>) => void;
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
  /** If false, only the critical ones are shown. */
  readonly showAllWO: boolean;
  readonly showAllCOI: boolean;
  readonly showAllLeases: boolean;
  /** The number of rows to show, for each list that the user has extended. */
  readonly most: Readonly<Record<string, number>>;
}

export const INITIAL_VIEW: View = {
  tab: 'tenantDetInfo',
  showAllWO: true,
  showAllCOI: true,
  showAllLeases: true,
  most: {},
};

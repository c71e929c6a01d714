/**
 * Asks the user for a new work order, from wherever they are. Whoever asks gives what is known, and
 * gets what was created, or nothing:
 *
 *     const order = await createWorkOrder({ buildingId, opener: { module: 'inspections', id } }, link);
 *
 * What the user has entered stays for the same opener until it is saved or given up. What the opener
 * keeps of the order, such as a link to it, is stored together with it.
 */
import { setLastAccessedBuilding } from '../buildings/last-building.ts';
import type { Fields, Named } from '../core/text/decode.ts';
import { ask } from '../kit/pages.ts';
import type { ModuleName } from '../sync/modules.ts';
import type { Alongside, Editable } from './save.ts';

/** Plain data: it is kept with what the user enters. */
export interface WorkOrderSeed {
  /** Who asks, and for what: each has a draft of its own, or users would go on with what is for another place. */
  readonly opener: { readonly module: ModuleName | 'equipment'; readonly id: string };
  /** What is given here can't be chosen otherwise. */
  readonly buildingId?: string;
  readonly tenantId?: string;
  readonly suite?: Named & { readonly inOfficeLocations: readonly Named[] };
  /** What the fields begin with. */
  readonly floor?: string;
  readonly location?: string;
  readonly details?: string;
  /** It is the user's own, unless they give it to somebody else. */
  readonly isForMe?: boolean;
  /** The answer that it belongs to, by its id and the server's name for its kind. */
  readonly answer?: { readonly id: string; readonly type: string };
  /** Files that it takes over from there. */
  readonly documents?: readonly unknown[];
}

export type CreatedWorkOrder = Editable & Fields;

declare module '../kit/pages.ts' {
  interface Pages {
    /** Nothing is known where users ask by themselves. */
    pageWOCreate: { readonly seed: Partial<WorkOrderSeed>; readonly alongside: Alongside };
  }
  interface Answers {
    pageWOCreate: CreatedWorkOrder;
  }
}

export async function createWorkOrder(
  seed?: WorkOrderSeed,
  alongside: Alongside = () => [],
): Promise<CreatedWorkOrder | undefined> {
  const created = await ask('pageWOCreate', { seed: seed ?? {}, alongside });
  if (created) void setLastAccessedBuilding(created.buildingId);
  return created;
}

/**
 * Opens the form of a new work order from any module. The caller says what is known already, and gets the
 * created order, or undefined:
 *
 *     const order = await createWorkOrder({ buildingId, opener: { module: 'inspections', id } }, link);
 *
 * The draft is kept for the same opener until it is saved or discarded. What the opener stores about the
 * order, such as a link to it, is stored in the same transaction.
 */
import { setLastAccessedBuilding } from '../buildings/last-building.ts';
import type { Fields, Named } from '../core/text/decode.ts';
import { ask } from '../kit/pages.ts';
import type { ModuleName } from '../sync/modules.ts';
import type { Alongside, Editable } from './save.ts';

/** Plain data, since it is stored with the draft. */
export interface WorkOrderSeed {
  /** Where the form was opened from. Each opener has a draft of its own, so that drafts aren't mixed up. */
  readonly opener: { readonly module: ModuleName | 'equipment'; readonly id: string };
  /** If building, tenant or suite are given, the user can't change them. */
  readonly buildingId?: string;
  readonly tenantId?: string;
  readonly suite?: Named & { readonly inOfficeLocations: readonly Named[] };
  /** Proposals that the user can change. */
  readonly floor?: string;
  readonly location?: string;
  readonly details?: string;
  /** Whether the user is proposed as the assignee. */
  readonly isForMe?: boolean;
  /** The answer that the order belongs to, by its id and the server's name for its kind. */
  readonly answer?: { readonly id: string; readonly type: string };
  /** The answer's files, which the order gets as well. */
  readonly documents?: readonly unknown[];
}

export type CreatedWorkOrder = Editable & Fields;

declare module '../kit/pages.ts' {
  interface Pages {
    /** The seed is empty if the user has opened the form themselves. */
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

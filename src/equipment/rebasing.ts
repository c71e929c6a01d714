/** How changes of equipment go together with what the server has by then. */
import { mergeChanges, withValues } from '../core/queue/sending/merge.ts';
import type { Parameters } from '../core/requests/builders.ts';
import type { Rebasing } from '../records/save.ts';
import type { Equipment } from './equipment.ts';
import { toParameters } from './form/entered.ts';

/**
 * If the office has moved a machine to another building meanwhile, the suite that the user has chosen isn't there: the
 * one that it was moved to counts.
 */
export function mergeEquipment(server: Parameters, base: Parameters, own: Parameters): Parameters {
  const merged = mergeChanges(server, base, own);
  const hasMoved = String(server['site_id']) !== String(base['site_id']);
  return hasMoved ? withValues(merged, server, ['qorequiplocid']) : merged;
}

export const REBASING: Rebasing<Equipment> = {
  fullParameters: { submitEquip: toParameters },
  merge: mergeEquipment,
};

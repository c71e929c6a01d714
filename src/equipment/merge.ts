/** Rebases changes of equipment that the office has moved to another building meanwhile. */
import { mergeChanges, withValues } from '../core/queue/sending/merge.ts';
import type { Parameters } from '../core/requests/builders.ts';

/** The suite that the user has chosen isn't in the new building: the one that it was moved to counts. */
export function mergeEquipment(server: Parameters, base: Parameters, own: Parameters): Parameters {
  const merged = mergeChanges(server, base, own);
  const hasMoved = String(server['site_id']) !== String(base['site_id']);
  return hasMoved ? withValues(merged, server, ['qorequiplocid']) : merged;
}

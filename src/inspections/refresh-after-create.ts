/** Reads the lists of inspections again once the server has created a new one: only then do they have it. */
import { onQueue } from '../core/queue/events.ts';
import { invalidateLists } from '../sync/engine/fresh.ts';
import { allInspections, inspections, myInspections } from './repository.ts';

export function refreshAfterCreate(): void {
  onQueue((event) => {
    if (event.type === 'sent' && event.recordKey?.startsWith(inspections.key('VANTRO'))) {
      invalidateLists(myInspections.key, allInspections.key);
    }
  });
}

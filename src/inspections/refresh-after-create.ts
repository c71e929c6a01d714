/** A new inspection is in its lists once the server has made it: they are read anew then, however recent. */
import { onQueue } from '../core/queue/events.ts';
import { invalidateLists } from '../sync/engine/fresh.ts';
import { allInspections, inspections, myInspections } from './repository.ts';

export function refreshAfterCreate(): void {
  onQueue((news) => {
    if (news.type === 'sent' && news.about?.startsWith(inspections.key('VANTRO'))) {
      invalidateLists(myInspections.key, allInspections.key);
    }
  });
}

/** A new inspection is in its lists once the server has made it: they are read anew then, however recent. */
import { onQueue } from '../core/queue/news.ts';
import { outdate } from '../sync/engine/fresh.ts';
import { allInspections, inspections, myInspections } from './repository.ts';

export function followNew(): void {
  onQueue((news) => {
    if (news.type === 'sent' && news.about?.startsWith(inspections.key('VANTRO'))) {
      outdate(myInspections.key, allInspections.key);
    }
  });
}

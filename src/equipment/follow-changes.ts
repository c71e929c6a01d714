/**
 * A machine comes with all of its building, and that comes seldom. So one that was changed here is read
 * by itself once its changes have arrived: with its photos, and under the number that it has now.
 */
import { onQueue } from '../core/queue/events.ts';

export function followChanges(): void {
  const changed = new Set<string>();
  onQueue((news) => {
    if ('about' in news && news.about?.startsWith('equipment_')) changed.add(news.about);
    if (news.type !== 'drained' || changed.size === 0) return;
    const keys = [...changed];
    changed.clear();
    void import('./loaders.ts').then(({ renewChanged }) => renewChanged(keys));
  });
}

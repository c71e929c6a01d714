/** Makes the synchronization's own page known. */
import { registerPages } from '../kit/pages.ts';

export function registerSync(): void {
  registerPages({ pageLoading: () => import('./login/loading-page.ts') });
}

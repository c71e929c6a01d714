/** Makes the synchronization's own page and loader known. */
import { registerPages } from '../kit/pages.ts';
import { registerLoaders } from './engine/steps.ts';
import { loadUserPhoto } from './login/user-photo.ts';

export function registerSync(): void {
  registerPages({ pageLoading: () => import('./login/loading-page.ts') });
  registerLoaders({ loadUserPhoto });
}

/** Registers the page and the loader that belong to the synchronization itself. */
import { registerPages } from '../kit/pages.ts';
import { registerData } from './modules.ts';
import { loadUserPhoto } from './login/user-photo.ts';

export function registerSync(): void {
  registerPages({ pageLoading: () => import('./login/loading-page.ts') });
  registerData({ loaders: { loadUserPhoto } });
}

/** Makes the data for the communication with tenants known to what loads them. */
import { registerData } from '../sync/modules.ts';
import { loadKelmira } from './load-sites.ts';

export function registerCommunication(): void {
  registerData({ loaders: { loadKelmira } });
}

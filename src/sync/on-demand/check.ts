/** Fresh data when the user asks for it, or is about to open what has changed on the server. */
import type { ModuleName } from '../../records/modules.ts';

export interface CheckOptions {
  /** The user tapped a refresh indicator: unsent writes count as changes and nobody is asked first. */
  readonly upAndDown?: boolean;
  /** Loads the module even when nothing is known to have changed. */
  readonly forceSyncModule?: boolean;
}

/** Whatever the answer, the caller goes on and opens what is stored; the user has been told what they need to know. */
export type Checked = 'refreshed' | 'unchanged' | 'offline' | 'declined' | 'cancelled' | 'failed';

export function checkForServerUpdates(
  _module: ModuleName | 'all',
  _options: CheckOptions = {},
): Promise<Checked> {
  return Promise.resolve('unchanged');
}

/**
 * The name and the password of the user who is logged in on this device, in the protected storage.
 * They are there from an accepted log-in to the log-out.
 */
import { clearPMO, getPMO, ownerOf, refreshPMO } from '../../core/session/session.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { decodeJSON } from '../../core/store/stored.ts';
import { record, text } from '../../core/text/decode.ts';
import { device } from '../../device/bridge.ts';

export interface Credentials {
  readonly user: string;
  readonly password: string;
}

interface Kept extends Credentials {
  /** Whose session these credentials have opened. */
  readonly owner: string;
}

export async function storedCredentials(): Promise<Kept | undefined> {
  const kept = record(decodeJSON(await device.vault.getSecret('lastUser')));
  const user = text(kept['user']);
  return user ? { user, password: text(kept['password']), owner: text(kept['owner']) } : undefined;
}

/** Stores the credentials that have opened the current session; false if a full disk has no room for them. */
export async function keepCredentials({ user, password }: Credentials): Promise<boolean> {
  const kept: Kept = { user, password, owner: ownerOf(getPMO()) };
  const keeping = device.vault.setSecret('lastUser', JSON.stringify(kept));
  if (await tryStore(keeping)) return true;
  // An earlier user's credentials must not stay.
  await forgetCredentials();
  return false;
}

export async function forgetCredentials(): Promise<void> {
  await device.vault.setSecret('lastUser', '');
}

/** Restores the session that these credentials have opened; false if it isn't on this device. */
export async function restoreSession({ owner }: Kept): Promise<boolean> {
  if ((await refreshPMO()) && ownerOf(getPMO()) === owner) return true;
  clearPMO();
  return false;
}

/**
 * Asks whether the user's position may be sent with scanned answers. Who declines isn't asked again in the
 * same inspection.
 */
import { getPMO } from '../../core/session/session.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { Stored } from '../../core/store/stored.ts';
import { id, list } from '../../core/text/decode.ts';
import { agreeToPosition } from '../../records/position/agreement.ts';
import { lastingId, type Identified } from '../../records/reference.ts';

const declined = new Stored<readonly string[]>(
  () => `inspWithoutPosition_${getPMO().id}`,
  (json) => list(json, id),
  [],
);

export async function maySendPosition(inspection: Identified): Promise<boolean> {
  const name = lastingId(inspection);
  const isDecided = getPMO().hasGeolocationAgreement || (await declined.read()).includes(name);
  if (isDecided || (await agreeToPosition())) return getPMO().hasGeolocationAgreement;
  await tryStore(declined.update((before) => [...before, name]));
  return false;
}

/**
 * Photos of a tenant that were taken on this device. They are shown before the server's files from the moment
 * they are saved, until the server lists them.
 */
import { makeCall } from '../core/queue/queue.ts';
import { addition } from '../core/queue/touched-parts.ts';
import { getPropsReqPM } from '../core/queue/write.ts';
import { getPMO } from '../core/session/session.ts';
import { STRINGS } from '../core/strings/strings.ts';
import type { StoreOps } from '../core/store/store.ts';
import { fileOf, logPendingPhotos, photosOf, type RecordFile } from '../photos/pending-photos.ts';
import { pendingOf, type NewPhoto } from '../photos/upload.ts';
import type { Tenant, TenantDocument } from './tenant.ts';

export type TenantFile = TenantDocument & RecordFile;

/** The tenant in the shape of a record, under which its pending photos are stored. */
export const photoOwner = (tenantId: string, buildingId: string) => ({
  serviceRequestId: tenantId,
  externalMapping: '',
  numberedAs: `tenant ${buildingId} `,
});

/** The pending photos of a tenant, the newest first. */
export async function photosTaken(
  tenantId: string,
  buildingId: string,
): Promise<readonly TenantFile[]> {
  const photos = await photosOf(photoOwner(tenantId, buildingId));
  const createdBy = getPMO().username;
  return photos.toReversed().map((photo) => ({ ...fileOf(photo), createdBy }));
}

/** `alongside` is stored in the same transaction. */
export async function savePhoto(
  { id, partyId }: Tenant,
  buildingId: string,
  photo: Omit<NewPhoto, 'isPublic'>,
  alongside: StoreOps,
): Promise<void> {
  const { address, comment, position } = photo;
  const at = new Date();
  const name = address.slice(address.lastIndexOf('/') + 1);
  const title = ['Photo_from_mobile', name].filter(Boolean).join('_');
  const write = getPropsReqPM(
    {
      md: 'e',
      submitAttach: 'true',
      fsbmt: 'doAddTenantDocument',
      subTT: 'TenantCenter',
      dotyp: 'TENANT',
      phototyp: 'T',
      qorBT: 'I',
      dfiletype: 'upload',
      doid: partyId,
      dtitle: title,
      ...(comment && { usrcmt: comment }),
      ...(position && { latitude: position.latitude, longitude: position.longitude }),
      tz: at.getTime(),
    },
    {
      module_name: 'tenantcenter',
      touches: addition('photo'),
      formValues: [[STRINGS.PHOTO_COMMENT, comment]],
      enclosed: { photo: address },
    },
  );
  // The server's list of a tenant's files has no client ids, so this photo gets none.
  const pending = { ...pendingOf(photo, '', title, at), notes: comment, doid: partyId };
  await makeCall(write, [logPendingPhotos(photoOwner(id, buildingId), [pending]), ...alongside]);
}

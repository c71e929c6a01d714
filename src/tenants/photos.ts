/**
 * Photos that were taken for a tenant on this device: they stand before the server's files from the moment
 * they are saved, until its list has them.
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

/** Their name among the photos of all records. */
export const filed = (tenantId: string, buildingId: string) => ({
  serviceRequestId: tenantId,
  externalMapping: '',
  numberedAs: `tenant ${buildingId} `,
});

/** The newest first. */
export async function photosTaken(
  tenantId: string,
  buildingId: string,
): Promise<readonly TenantFile[]> {
  const photos = await photosOf(filed(tenantId, buildingId));
  const createdBy = getPMO().username;
  return photos.toReversed().map((photo) => ({ ...fileOf(photo), createdBy }));
}

/** `alongside` is kept in the same transaction. */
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
  // Their list has no ids that a phone has given.
  const pending = { ...pendingOf(photo, '', title, at), notes: comment, doid: partyId };
  await makeCall(write, [logPendingPhotos(filed(id, buildingId), [pending]), ...alongside]);
}

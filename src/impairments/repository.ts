/** Stores impairments, and their types. Nothing else writes them. */
import { getPMO } from '../core/session/session.ts';
import { tryStore } from '../core/store/try-store.ts';
import { commit } from '../core/store/store.ts';
import { Stored } from '../core/store/stored.ts';
import { id, record } from '../core/text/decode.ts';
import { createRecordCache } from '../records/cache/record-cache.ts';
import { storedList } from '../records/cache/stored-list.ts';
import { decodeImpairment, decodeRow, type Impairment, type ImpairmentRow } from './impairment.ts';
import { decodeTypes, type ImpairmentTypes } from './types.ts';
import { REBASING } from './rebasing.ts';

/** All impairments that the user may see, whatever their status. */
export const impairmentsList = storedList({
  key: () => `impairments_${getPMO().id}`,
  decodeRow,
  toRow: (impairment: Impairment) => ({ ...decodeRow(impairment), fcode: '' }),
  holds: () => true,
});

/** Whether it is the user's to restore. */
export const isMine = ({ status, assignToId }: ImpairmentRow) =>
  status !== 'Restored' && assignToId === getPMO().lprty;

export const impairments = createRecordCache({
  key: (serviceRequestId) => `impairment_${getPMO().id}_${serviceRequestId}`,
  decode: decodeImpairment,
  documentsOf: () => [],
  lists: [impairmentsList],
  subTT: 'UpdateImpairment',
  bucket: () => 'impairments',
  isSiteSentOnce: true,
  placeholderAs: 'impId_externalKey',
  displayName: ({ impairedSystem }) => impairedSystem,
  ...REBASING,
  reference: (impairment: Impairment) => ({
    name: 'impId',
    objectType: 'IMPAIRMENT',
    id: impairment.id,
  }),
});

/** Gives an impairment that was restored here the status back that it had before. */
export async function reopen(id: string, status: string): Promise<void> {
  const restored = await impairments.read(id);
  if (!restored?.isRestored) return;
  const undo = (stored: Impairment) => ({ ...stored, status, isRestored: false });
  await tryStore(commit(await impairments.change(restored, undo)));
}

/** Undefined until they were loaded for the first time. */
export const impairmentTypes = new Stored<ImpairmentTypes | undefined>(
  () => `impairmentTypes_${getPMO().id}`,
  (json) => decodeTypes(record(json)),
  undefined,
);

const lastType = new Stored<string>(() => `lastImpairmentType${getPMO().id}`, id, '0');

/** The type that the user worked with last: lists and new impairments start with it. */
export const getLastImpairmentType = () => lastType.read();

export async function setLastImpairmentType(typeId: string): Promise<void> {
  if (typeId !== (await lastType.read())) await tryStore(lastType.write(typeId));
}

/** Saves notes about a tenant, and keeps those that the server has refused. */
import { makeCall, type RefusedChange } from '../core/queue/queue.ts';
import { addition } from '../core/queue/touched-parts.ts';
import { getPropsReqPM, timeOf, type FormValues, type QueuedWrite } from '../core/queue/write.ts';
import { getPMO } from '../core/session/session.ts';
import type { StoreOps } from '../core/store/store.ts';
import { dateToQor } from '../core/text/dates.ts';
import { text } from '../core/text/decode.ts';
import { addNote, tenantKey } from './repository.ts';
import type { Note, Tenant } from './tenant.ts';

export interface TypedNote {
  readonly text: string;
  /** Whether it was taken in a meeting. */
  readonly isMeeting: boolean;
}

export const NO_NOTE: TypedNote = { text: '', isMeeting: false };

/** False for white space, and for a mere 0. */
export const isNote = ({ text }: TypedNote): boolean => Number(text) !== 0;

/** `alongside` is stored in the same transaction. */
export async function saveNote(
  { id, partyId }: Tenant,
  buildingId: string,
  { text, isMeeting }: TypedNote,
  formValues: FormValues,
  alongside: StoreOps,
): Promise<void> {
  const write = getPropsReqPM(
    {
      subTT: 'TenantCenter',
      fsbmt: 'doAddTenantNote',
      pid: partyId,
      histnote: text,
      meetingNote: isMeeting ? 1 : 0,
      tz: Date.now(),
    },
    {
      module_name: 'tenantcenter',
      recordKey: tenantKey('tenantNotes', id, buildingId),
      touches: addition('note'),
      formValues,
    },
  );
  await makeCall(write, [addNote(noteIn(write), id, buildingId), ...alongside]);
}

/** The note as it is shown until the server has its own copy. */
function noteIn(write: QueuedWrite): Note {
  const tz = timeOf(write);
  return {
    createdBy: getPMO().username,
    dateCreated: dateToQor(new Date(tz)),
    details: text(write.parameters['histnote']),
    tz,
  };
}

export interface ShownNote extends Note {
  readonly refused?: RefusedChange;
}

/** The tenant's notes, with the refused ones first. These stay until they are sent again or deleted. */
export function withRefusedNotes(
  notes: readonly Note[],
  refused: readonly RefusedChange[],
): readonly ShownNote[] {
  const refusedNotes = refused.map((change) => ({ ...noteIn(change.write), refused: change }));
  const times = new Set(refusedNotes.map(({ tz }) => tz));
  return [...refusedNotes.toReversed(), ...notes.filter(({ tz }) => !times.has(tz))];
}

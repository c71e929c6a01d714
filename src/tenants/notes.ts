/** What was said to a tenant or heard from them, written down on the way out. */
import { makeCall } from '../core/queue/queue.ts';
import { getPropsReqPM } from '../core/queue/write.ts';
import { getPMO } from '../core/session/session.ts';
import type { Steps } from '../core/store/store.ts';
import { dateToQor } from '../core/text/dates.ts';
import { addNote, tenantKey } from './repository.ts';
import type { Tenant } from './tenant.ts';

export interface TypedNote {
  readonly text: string;
  /** Taken in a meeting. */
  readonly isMeeting: boolean;
}

export const NO_NOTE: TypedNote = { text: '', isMeeting: false };

/** Neither blanks nor a mere zero are a note. */
export const isNote = ({ text }: TypedNote): boolean => Number(text) !== 0;

/** `alongside` is kept in the same transaction. */
export async function saveNote(
  { id, partyId }: Tenant,
  buildingId: string,
  { text, isMeeting }: TypedNote,
  alongside: Steps,
): Promise<void> {
  const at = new Date();
  const write = getPropsReqPM(
    {
      subTT: 'TenantCenter',
      fsbmt: 'doAddTenantNote',
      pid: partyId,
      histnote: text,
      meetingNote: isMeeting ? 1 : 0,
      tz: at.getTime(),
    },
    { module_name: 'tenantcenter', about: tenantKey('tenantNotes', id, buildingId) },
  );
  const note = {
    createdBy: getPMO().username,
    dateCreated: dateToQor(at),
    details: text,
    isPending: true,
  };
  await makeCall(write, [addNote(note, id, buildingId), ...alongside]);
}

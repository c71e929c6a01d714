/** What was said to a tenant or heard from them, written down on the way out. */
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

/** As it stands with the tenant until the server's own takes its place. */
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

/** Notes that the server has refused stay with their tenant until they are sent again or deleted. */
export function withRefusedNotes(
  notes: readonly Note[],
  refused: readonly RefusedChange[],
): readonly ShownNote[] {
  const noes = refused.map((change) => ({ ...noteIn(change.call), refused: change }));
  const times = new Set(noes.map(({ tz }) => tz));
  return [...noes.toReversed(), ...notes.filter(({ tz }) => !times.has(tz))];
}

/**
 * The files of the tenants on this device: leases, other documents, and portraits of their contacts. They are
 * read in parts, since there may be thousands of tenants.
 */
import type { Session } from '../core/session/session.ts';
import { storedUnder } from '../core/store/store.ts';
import { decodeJSON } from '../core/store/stored.ts';
import { list, record } from '../core/text/decode.ts';
import type { TenantPart } from './repository.ts';

const filesIn = (value: unknown) => list(record(value)['documents'], (file) => file);

const FILES_IN: Partial<Record<TenantPart, (kept: unknown) => readonly unknown[]>> = {
  tenantDocuments: (kept) => [...list(record(kept)['leases'], filesIn).flat(), ...filesIn(kept)],
  tenantContacts: (kept) =>
    list(kept, (contact) => {
      const { photoUrl: link, photoUrlFcode } = record(contact);
      return { link, photoUrlFcode };
    }),
};

export async function* filesOfTenants({ id }: Session): AsyncGenerator<readonly unknown[]> {
  for (const [part, filesOf] of Object.entries(FILES_IN)) {
    for await (const kept of storedUnder(`${part}_`)) {
      const own = [...kept].filter(([key]) => key.endsWith(`_${id}`));
      yield own.flatMap(([, text]) => filesOf(decodeJSON(text)));
    }
  }
}

/** What a phone adds to a tenant: a note or a photo. The call names the company by its party's id. */
import { addDocument } from '../documents.ts';
import { buildingsOf } from '../buildings.ts';
import { refuse, type Asked } from '../route.ts';

export function changeTenant(asked: Asked): object {
  const { data, user, parameters, at } = asked;
  const party = Number(parameters.get('pid') ?? parameters.get('doid'));
  const tenant = buildingsOf(data, user)
    .flatMap(({ tenants }) => tenants)
    .find(({ partyId }) => partyId === party);
  if (!tenant) return refuse('There is no such tenant.');
  if (parameters.get('fsbmt') === 'doAddTenantDocument') {
    return addDocument(tenant, asked) ? {} : refuse('No photo has arrived.');
  }
  const details = parameters.get('histnote')?.trim();
  if (!details) return refuse('A note needs a text.');
  tenant.notes.unshift({ details, at, by: user.party.name });
  return {};
}

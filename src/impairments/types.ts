/**
 * The types of impairments, and their key contacts. A type has a notification profile, which names kinds of
 * contacts. A building has the people of these kinds. Each profile is for a group of buildings.
 */
import { flag, id, list, named, record, text, type Fields } from '../core/text/decode.ts';

export type ImpairmentTypes = ReturnType<typeof decodeTypes>;
type ImpairmentType = ImpairmentTypes['types'][number];
type Building = NonNullable<ImpairmentTypes['buildings']>[number];
export type KeyContact = Building['keyContacts'][number];

/** When contacts have to be notified, named by the flag of those contacts. */
export type Occasion = 'isCreated' | 'isRestored' | 'isExtended';

export function decodeTypes({ impairmentTypeData, notificationProfileData, bldgData }: Fields) {
  return {
    types: list(impairmentTypeData, (type) => {
      const profileId = id(record(type)['profileId']);
      return { ...named(type), profileId: profileId === '0' ? '' : profileId };
    }),
    /** Undefined if the server hasn't sent them; so are the buildings. */
    profiles: nonEmptyList(notificationProfileData, (profile) => {
      const fields = record(profile);
      return {
        id: id(fields['id']),
        groupId: id(fields['groupId']),
        contacts: list(fields['contacts'], (contact) => {
          const { contactTypeId, isCreated, isRestored, isExtended } = record(contact);
          return {
            contactTypeId: id(contactTypeId),
            isCreated: flag(isCreated),
            isRestored: flag(isRestored),
            isExtended: flag(isExtended),
          };
        }),
      };
    }),
    buildings: nonEmptyList(bldgData, (building) => {
      const fields = record(building);
      return {
        id: id(fields['id']),
        groupId: id(fields['groupId']),
        keyContacts: list(fields['keyContacts'], (contact) => ({
          ...named(contact),
          phone: text(record(contact)['phone']),
          contactTypeId: id(record(contact)['contactTypeId']),
        })),
      };
    }),
  } as const;
}

/** An empty list counts as not sent: every user has buildings, and a type may name a profile. */
function nonEmptyList<T>(sent: unknown, decode: (one: unknown) => T): readonly T[] | undefined {
  const all = list(sent, decode);
  return all.length > 0 ? all : undefined;
}

/** Whether the key contacts of all types are known. */
export const areContactsKnown = ({ types, profiles, buildings }: ImpairmentTypes): boolean =>
  types.every(({ profileId }) => profileId === '') || (profiles && buildings) !== undefined;

/** The types whose profile is for the building; all types if the profiles aren't known. */
export function typesOf(
  { types, profiles, buildings }: ImpairmentTypes,
  buildingId: string,
): readonly ImpairmentType[] {
  if (!profiles || !buildings) return types;
  const building = buildings.find((one) => one.id === buildingId);
  const serving = profiles.filter(({ groupId }) => groupId === building?.groupId);
  const ids = new Set(serving.map((profile) => profile.id));
  return types.filter(({ profileId }) => ids.has(profileId));
}

/** The types for a new impairment: also those without a profile, which suit every building. */
export function typesToCreate(all: ImpairmentTypes, buildingId: string): readonly ImpairmentType[] {
  const suiting = all.types.filter(({ profileId }) => profileId === '');
  return [...new Set([...suiting, ...typesOf(all, buildingId)])];
}

/** The contacts who have to be notified, each once; undefined if they aren't known. */
export function contactsFor(
  { types, profiles, buildings }: ImpairmentTypes,
  { buildingId, typeId }: { readonly buildingId: string; readonly typeId: string },
  occasion: Occasion,
): readonly KeyContact[] | undefined {
  const type = types.find((one) => one.id === typeId);
  if (type?.profileId === '') return [];
  if (!type || !profiles || !buildings) return undefined;
  const profile = profiles.find((one) => one.id === type.profileId);
  const notifiedKinds = new Set(
    profile?.contacts.filter((one) => one[occasion]).map(({ contactTypeId }) => contactTypeId),
  );
  const people = buildings.find((one) => one.id === buildingId)?.keyContacts ?? [];
  const found = people.filter(({ contactTypeId }) => notifiedKinds.has(contactTypeId));
  return [...new Map(found.map((contact) => [contact.id, contact])).values()];
}

/**
 * The types of impairments, and whom to tell: a type has a notification profile, which names kinds of
 * contacts, and a building has people of these kinds. Profiles serve groups of buildings.
 */
import { flag, id, list, named, record, text, type Fields } from '../core/text/decode.ts';

export type ImpairmentTypes = ReturnType<typeof decodeTypes>;
export type ImpairmentType = ImpairmentTypes['types'][number];
export type KeyContact = ImpairmentTypes['buildings'][number]['keyContacts'][number];

/** What happens to an impairment, by the flag of the contacts who are told of it. */
export type Event = 'isCreated' | 'isRestored' | 'isExtended';

export function decodeTypes({ impairmentTypeData, notificationProfileData, bldgData }: Fields) {
  return {
    types: list(impairmentTypeData, (type) => {
      const profileId = id(record(type)['profileId']);
      return { ...named(type), profileId: profileId === '0' ? '' : profileId };
    }),
    profiles: list(notificationProfileData, (profile) => {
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
    buildings: list(bldgData, (building) => {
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

/** Those whose profile serves the building. */
export function typesOf(
  { types, profiles, buildings }: ImpairmentTypes,
  buildingId: string,
): readonly ImpairmentType[] {
  const building = buildings.find((one) => one.id === buildingId);
  const serving = profiles.filter(({ groupId }) => groupId === building?.groupId);
  const ids = new Set(serving.map((profile) => profile.id));
  return types.filter(({ profileId }) => ids.has(profileId));
}

/** What a new impairment can be: types without a profile suit every building. */
export function typesToCreate(all: ImpairmentTypes, buildingId: string): readonly ImpairmentType[] {
  return [...all.types.filter(({ profileId }) => profileId === ''), ...typesOf(all, buildingId)];
}

/** Who has to be told, each once. */
export function contactsFor(
  { types, profiles, buildings }: ImpairmentTypes,
  { buildingId, typeId }: { readonly buildingId: string; readonly typeId: string },
  event: Event,
): readonly KeyContact[] {
  const type = types.find((one) => one.id === typeId);
  const profile = profiles.find((one) => one.id === type?.profileId);
  const told = new Set(
    profile?.contacts.filter((one) => one[event]).map(({ contactTypeId }) => contactTypeId),
  );
  const people = buildings.find((one) => one.id === buildingId)?.keyContacts ?? [];
  const found = people.filter(({ contactTypeId }) => told.has(contactTypeId));
  return [...new Map(found.map((contact) => [contact.id, contact])).values()];
}

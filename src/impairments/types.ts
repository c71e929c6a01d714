/**
 * The types of impairments, and whom to tell: a type has a notification profile, which names kinds of
 * contacts, and a building has people of these kinds. Profiles serve groups of buildings.
 */
import { flag, id, list, named, record, text, type Fields } from '../core/text/decode.ts';

export type ImpairmentTypes = ReturnType<typeof decodeTypes>;
type ImpairmentType = ImpairmentTypes['types'][number];
type Building = NonNullable<ImpairmentTypes['buildings']>[number];
export type KeyContact = Building['keyContacts'][number];

/** What happens to an impairment, by the flag of the contacts who are told of it. */
export type Event = 'isCreated' | 'isRestored' | 'isExtended';

export function decodeTypes({ impairmentTypeData, notificationProfileData, bldgData }: Fields) {
  return {
    types: list(impairmentTypeData, (type) => {
      const profileId = id(record(type)['profileId']);
      return { ...named(type), profileId: profileId === '0' ? '' : profileId };
    }),
    /** Undefined while they aren't known, as the buildings. */
    profiles: unlessNone(notificationProfileData, (profile) => {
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
    buildings: unlessNone(bldgData, (building) => {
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

/** An empty list hasn't come: every user has buildings, and a type may name a profile. */
function unlessNone<T>(sent: unknown, decode: (one: unknown) => T): readonly T[] | undefined {
  const all = list(sent, decode);
  return all.length > 0 ? all : undefined;
}

/** Whether it is known of each type who has to be told. */
export const isWhole = ({ types, profiles, buildings }: ImpairmentTypes): boolean =>
  types.every(({ profileId }) => profileId === '') || (profiles && buildings) !== undefined;

/** Those whose profile serves the building; all while that isn't known. */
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

/** What a new impairment can be: types without a profile suit every building. */
export function typesToCreate(all: ImpairmentTypes, buildingId: string): readonly ImpairmentType[] {
  const suiting = all.types.filter(({ profileId }) => profileId === '');
  return [...new Set([...suiting, ...typesOf(all, buildingId)])];
}

/** Who has to be told, each once; undefined while that isn't known. */
export function contactsFor(
  { types, profiles, buildings }: ImpairmentTypes,
  { buildingId, typeId }: { readonly buildingId: string; readonly typeId: string },
  event: Event,
): readonly KeyContact[] | undefined {
  const type = types.find((one) => one.id === typeId);
  if (type?.profileId === '') return [];
  if (!type || !profiles || !buildings) return undefined;
  const profile = profiles.find((one) => one.id === type.profileId);
  const told = new Set(
    profile?.contacts.filter((one) => one[event]).map(({ contactTypeId }) => contactTypeId),
  );
  const people = buildings.find((one) => one.id === buildingId)?.keyContacts ?? [];
  const found = people.filter(({ contactTypeId }) => told.has(contactTypeId));
  return [...new Map(found.map((contact) => [contact.id, contact])).values()];
}

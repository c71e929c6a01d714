/** Messages to tenants: the sites where they can be published, and what phones send. */
import {
  groupsOf,
  hasTelephoneService,
  type TenantMessage,
} from '../../data/tenants/broadcasting.ts';
import { TENANT_SITES } from '../../data/tenants/tenant-sites.ts';
import { askedBuilding, buildingsOf } from '../buildings.ts';
import { refuse, type Asked } from '../route.ts';

/**
 * Lists the sites with their galleries, and takes three kinds of messages to tenants. The fsbmt
 * parameter picks an entry of MESSAGES, which checks the call and answers either the message or a
 * text that says why it is refused. Only takeMessage stores anything, so a refused message leaves
 * no trace.
 */
export function listTenantSites(): object {
  return {
    data: TENANT_SITES.map(({ id, name, galleries }) => ({
      sitePwId: id,
      sitePwName: name,
      photoGalleries: galleries,
    })),
  };
}

/**
 * Only kind and where must come from each entry; takeMessage fills in the rest with empty values.
 */
type Message = Partial<TenantMessage> & Pick<TenantMessage, 'kind' | 'where'>;

export function takeMessage(asked: Asked): object {
  const { data, user, at, files } = asked;
  const message = MESSAGES[asked.parameters.get('fsbmt') ?? '']?.(asked) ?? 'Unknown message.';
  if (typeof message === 'string') return refuse(message);
  const none = { title: '', text: '', to: [], ways: [], prompts: [] };
  // The order of the spreads matters: the defaults come first, the message overrides them, and
  // sender, time and photo are set last. Just the first file is kept.
  data.tenantMessages.push({ ...none, ...message, by: user.party, at, photo: files[0]?.bytes });
  return {};
}

/** Each answers the message, or why it is refused. */
const MESSAGES: Readonly<Record<string, (asked: Asked) => Message | string>> = {
  sendBcast(asked) {
    const { data, user, parameters, files } = asked;
    const get = (name: string) => parameters.get(name) ?? '';
    const isForAll = get('id_site') === 'all';
    // Turns one building or none into a list, so that both cases share the checks below.
    const buildings = isForAll ? buildingsOf(data, user) : [askedBuilding(asked) ?? []].flat();
    const [first] = buildings;
    if (!first) return 'You have no access to this building.';
    // The group may belong to any of the chosen buildings; "0" stands for no group, and then the
    // recipients must be named one by one.
    const group = buildings.flatMap(groupsOf).find(({ id }) => String(id) === get('group'));
    if (!group && get('group') !== '0') return 'This building has no such group.';
    // Blank pieces are dropped: no group and "a,,b" give a and b, while no group and an empty text
    // give nobody.
    const to = [group?.name ?? '', ...get('bcXRecips').split(',')].filter(Boolean);
    if (to.length === 0) return 'The message is for nobody.';
    if (!get('bcsubj').trim() || !get('bctext').trim()) return 'The message is empty.';
    // One building without the service is enough to refuse the whole message.
    if (get('phone') && !buildings.every(hasTelephoneService)) {
      return 'This building has no telephone service.';
    }
    // The phone says how many files it attached, which reveals an upload that got lost; an absent
    // number counts as 0.
    if (Number(get('numNewAttach')) !== files.length) return 'No photo has arrived.';
    if (files.length > 0 && get('isEmergency')) return 'No photo can go with a call for answers.';
    // A way is kept by name when its parameter isn't empty, whereas prompts keep the values: r1
    // "Yes" and r3 "No" become Yes, No.
    return {
      kind: 'broadcast',
      where: isForAll ? 'All Buildings' : first.name,
      title: get('bcsubj'),
      text: get('bctext'),
      to,
      ways: ['email', 'phone', 'text', 'fax', 'announceKM'].filter(get),
      prompts: ['r1', 'r2', 'r3', 'r4', 'r5'].map(get).filter(Boolean),
    };
  },
  createAnnouncement({ data, user, parameters }) {
    const id = Number(parameters.get('msgBuilding'));
    const building = buildingsOf(data, user).find((one) => one.id === id);
    if (!building) return 'You have no access to this building.';
    const title = parameters.get('msgTitle') ?? '';
    if (!title.trim()) return 'An announcement needs a subject.';
    const text = parameters.get('msgText') ?? '';
    return { kind: 'announcement', where: building.name, title, text };
  },
  postToKmGallery({ parameters, files }) {
    const site = TENANT_SITES.find(({ id }) => String(id) === parameters.get('spw_id'));
    // The gallery is sought only within the chosen site, so both ids have to fit together.
    const gallery = site?.galleries.find(({ id }) => String(id) === parameters.get('doid'));
    if (!gallery) return 'There is no such gallery.';
    if (files.length === 0) return 'No photo has arrived.';
    const text = parameters.get('usrcmt') ?? '';
    return { kind: 'gallery photo', where: gallery.name, text };
  },
};

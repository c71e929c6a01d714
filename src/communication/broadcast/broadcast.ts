/** What the user has entered for a broadcast, a message to many tenants, and what follows from it. */
import type { Template } from '../../buildings/broadcasting.ts';
import { atSupport } from '../../core/session/config.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { canBeChosen } from '../../core/text/decode.ts';
import type { Draft } from '../../kit/drafts.ts';
import type { Offer } from './offer.ts';

interface Building {
  readonly buildingId: string;
  readonly buildingName: string;
}

export const ALL: Building = { buildingId: 'all', buildingName: 'All Buildings' };

const BY_EMAIL = {
  byEmail: true,
  byPhone: false,
  bySMS: false,
  byFax: false,
  isAnnounced: false,
};

export const UNTOUCHED = {
  /** The ids of building and group, '' for none. */
  building: '',
  group: '',
  addresses: [] as readonly string[],
  /** What the user is typing on the page for addresses; null while they aren't there. */
  typedAddresses: null as string | null,
  ...BY_EMAIL,
  /** Whether views and answers are tracked. */
  isTracked: false,
  /**
   * The name of the template that the message was taken from; '' for none, or once the user has changed it.
   */
  template: '',
  /** The template's words. They may name its building, so another building removes them. */
  templateWords: { subject: '', message: '' },
  subject: '',
  message: '',
  /** What people can answer. */
  prompts: [] as readonly string[],
  /** The photo's address on this device, '' for none. */
  photo: '',
};
export type Broadcast = typeof UNTOUCHED;

/** The arguments of the pages where parts of a broadcast are written. */
export interface Writing {
  readonly typed: Draft<Broadcast>;
  /** Ends when the message was sent or discarded, also in another window. */
  readonly messageSignal: AbortSignal;
}

export const MOST_PROMPTS = 5;

export type Form = ReturnType<typeof formOf>;

/** The broadcast as it is shown and sent. `offer` is undefined while it is being read. */
export function formOf(entered: Broadcast, buildings: readonly Building[], offer?: Offer) {
  const { groups = [], templates = [], hasTelephone = false, missing = 0 } = offer ?? {};
  const offered = [ALL, ...buildings];
  const building = offered.find(({ buildingId }) => buildingId === entered.building);
  const group = groups.find(({ id }) => id === entered.group);
  const byPhone = hasTelephone && entered.byPhone;
  const prompts = hasTelephone ? entered.prompts : [];
  const mustTrack = byPhone || withWords(prompts).length > 0;
  return {
    ...entered,
    buildings: offered,
    building,
    isRead: offer !== undefined,
    missing: building ? missing : 0,
    groups,
    group,
    /** The chosen group no longer exists. */
    isGroupGone: offer !== undefined && !group && canBeChosen({ id: entered.group }),
    templates,
    template: templates.find(({ name }) => name === entered.template),
    /** True even while the template isn't in the list. */
    isFromTemplate: entered.template !== '',
    hasTelephone,
    byPhone,
    prompts,
    mustTrack,
    /** A message whose answers are tracked can't have a photo. */
    isTracked: mustTrack || (hasTelephone && entered.isTracked),
  };
}

export const withWords = (prompts: readonly string[]) => prompts.filter((prompt) => prompt.trim());

/** Calls and answers turn tracking on. It stays on if they are removed again. */
export function seekAnswers(changes: Partial<Broadcast>): Partial<Broadcast> {
  const seeks = changes.byPhone || (changes.prompts && changes.prompts.length > 0);
  return seeks ? { ...changes, isTracked: true } : changes;
}

/**
 * Changes the building. Its groups and templates are other ones, so the group is reset, and so are the words
 * of a template unless the user has changed them.
 */
export function chooseBuilding(
  { isFromTemplate, templateWords, subject, message }: Form,
  building: string,
): Partial<Broadcast> {
  const reset = { building, group: '' };
  if (!building) return { ...reset, ...BY_EMAIL };
  const resetAll = { ...reset, templateWords: UNTOUCHED.templateWords };
  if (isFromTemplate) return { ...resetAll, template: '', subject: '', message: '', prompts: [] };
  return {
    ...resetAll,
    ...(subject === templateWords.subject && { subject: '' }),
    ...(message === templateWords.message && { message: '' }),
  };
}

/** Whether the user has written something that a template would replace. */
export const hasOwnWords = ({ isFromTemplate, subject, message, prompts }: Form): boolean =>
  !isFromTemplate && [subject, message, ...prompts].some((words) => words.trim() !== '');

/** Without a template, removes the words of the last one. */
export function chooseTemplate(
  { template, hasTelephone }: Form,
  chosen: Template | undefined,
): Partial<Broadcast> {
  if (!chosen && !template) return {};
  const { name = '', subject = '', message = '', prompts = [] } = chosen ?? {};
  return seekAnswers({
    template: name,
    templateWords: { subject, message },
    subject,
    message,
    prompts: hasTelephone ? withWords(prompts).slice(0, MOST_PROMPTS) : [],
  });
}

export function sayMissing({ missing }: Form): string {
  const some = missing === 1 ? 'A building is' : `${missing} buildings are`;
  return `${some} not on this phone yet. Groups and templates may be missing until you are online.`;
}

/** Why nobody can be called or asked for an answer. */
export function whyNoTelephone(form: Form): string {
  if (!form.building) return STRINGS.SELECT_BUILDING;
  if (form.missing > 0) return sayMissing(form);
  return STRINGS.BROADCAST1 + atSupport() + STRINGS.BROADCAST2;
}

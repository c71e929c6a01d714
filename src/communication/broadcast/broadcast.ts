/** What the user has entered for a message to many, and what follows from it. */
import type { Template } from '../../buildings/broadcasting.ts';
import { config } from '../../core/session/config.ts';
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
  /** The ids of these, '' for none. */
  building: '',
  group: '',
  addresses: [] as readonly string[],
  /** Those that the user is typing, null while they aren't. */
  typedAddresses: null as string | null,
  ...BY_EMAIL,
  /** Whether views and answers are tracked. */
  isTracked: false,
  /** The name of the one that the message was taken from, '' for none or once it was changed. */
  template: '',
  /** What that gave: it may name its building. */
  templateWords: { subject: '', message: '' },
  subject: '',
  message: '',
  /** What people can answer. */
  prompts: [] as readonly string[],
  /** Its address on this device, '' for none. */
  photo: '',
};
export type Broadcast = typeof UNTOUCHED;

/** For the pages where parts of it are written. */
export interface Writing {
  readonly typed: Draft<Broadcast>;
  /** Ends with the message, which another window may send. */
  readonly over: AbortSignal;
}

export const MOST_PROMPTS = 5;

export type Form = ReturnType<typeof formOf>;

/** As it is shown, and sent. The offer is undefined while it is being read. */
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
    /** One was chosen that isn't among them any more. */
    isGroupGone: offer !== undefined && !group && canBeChosen({ id: entered.group }),
    templates,
    template: templates.find(({ name }) => name === entered.template),
    /** Also while that isn't offered. */
    isFromTemplate: entered.template !== '',
    hasTelephone,
    byPhone,
    prompts,
    mustTrack,
    /** Then it seeks answers, and no photo can go with it. */
    isTracked: mustTrack || (hasTelephone && entered.isTracked),
  };
}

export const withWords = (prompts: readonly string[]) => prompts.filter((prompt) => prompt.trim());

/** Whoever is called or can answer is tracked, also when that is taken back later. */
export function seekAnswers(changes: Partial<Broadcast>): Partial<Broadcast> {
  const seeks = changes.byPhone || (changes.prompts && changes.prompts.length > 0);
  return seeks ? { ...changes, isTracked: true } : changes;
}

/**
 * What another building makes of it: its groups and templates were those of the one before, and so is whatever
 * a template gave and the user has left as it was.
 */
export function chooseBuilding(
  { isFromTemplate, templateWords, subject, message }: Form,
  building: string,
): Partial<Broadcast> {
  const others = { building, group: '' };
  if (!building) return { ...others, ...BY_EMAIL };
  const all = { ...others, templateWords: UNTOUCHED.templateWords };
  if (isFromTemplate) return { ...all, template: '', subject: '', message: '', prompts: [] };
  return {
    ...all,
    ...(subject === templateWords.subject && { subject: '' }),
    ...(message === templateWords.message && { message: '' }),
  };
}

/** Whether the user has written something that a template would replace. */
export const hasOwnWords = ({ isFromTemplate, subject, message, prompts }: Form): boolean =>
  !isFromTemplate && [subject, message, ...prompts].some((words) => words.trim() !== '');

/** Without one, what was taken from the last is taken back. */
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
  return STRINGS.BROADCAST1 + config().supportEmail + STRINGS.BROADCAST2;
}

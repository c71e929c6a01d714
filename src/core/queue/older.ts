/** Translates calls to and from their stored form, and reads those that earlier releases have stored. */
import type { Parameters } from '../requests/builders.ts';
import { record, text, type Fields } from '../text/decode.ts';
import { addition, CLOSE } from './touched-parts.ts';
import { isTaskDecision, type ChangeParameters, type QueuedWrite } from './write.ts';

/**
 * Members keep the stored names that they had in earlier releases: a phone may go back to one, and without
 * `before` it would overwrite what colleagues have entered.
 */
const STORED_NAMES: Partial<Record<keyof QueuedWrite, string>> = {
  touches: 'tells',
  dependsOn: 'countsOn',
  formValues: 'entered',
  recordKey: 'about',
  previousRecordKey: 'wasAbout',
  referencedBy: 'namedIn',
  displayName: 'called',
  base: 'before',
  target: 'after',
};
const NAMES = Object.fromEntries(
  Object.entries(STORED_NAMES).map(([name, stored]) => [stored, name]),
);

const renamed = (fields: object, names: Readonly<Record<string, string>>): Fields =>
  Object.fromEntries(Object.entries(fields).map(([name, value]) => [names[name] ?? name, value]));

export const encodeWrite = (write: QueuedWrite): Fields => renamed(write, STORED_NAMES);

export function decodeWrite(json: unknown): QueuedWrite {
  const stored = record(json);
  const url = text(stored['url']);
  const write = (url ? fromAddress(url, stored) : renamed(stored, NAMES)) as unknown as QueuedWrite;
  // A repair of an earlier release has its values apart.
  if (stored['again'])
    return { ...write, parameters: { ...write.parameters, ...(stored['again'] as Parameters) } };
  // The restoring of an impairment, which earlier releases didn't count among the closings.
  if (write.touches === 'state')
    return { ...write, touches: CLOSE, dependsOn: [], base: { status: 'Open' } };
  return withBasis(write.touches ? write : { ...write, touches: partsTouchedBy(write.parameters) });
}

/**
 * Earlier releases didn't store what a decision was based on, nor what is sent if others have decided since.
 * Such a record was open, and tasks of the unassigned list were nobody's.
 */
function withBasis(write: QueuedWrite): QueuedWrite {
  const { parameters, module_name, base = {} } = write;
  const { fsbmt, workSummary } = parameters;
  if ('status' in base || 'assignee' in base) return write;
  if (fsbmt === 'acknowledgeTask' || fsbmt === 'submitArrival')
    return { ...write, base: { assignee: '' }, onConflict: 'drop' };
  if (fsbmt === 'submitAnswersComplete')
    return { ...write, base: { status: 'Open' }, onConflict: 'drop' };
  if (!isTaskDecision(parameters)) return write;
  const wasNobodys = fsbmt === 'submitReassignTask' && module_name === 'workorders_unassigned';
  return {
    ...write,
    base: { ...base, status: 'Open', ...(wasNobodys && { assignee: '0' }) },
    ...(workSummary !== undefined && {
      onConflict: workSummary ? asComment(parameters) : 'drop',
    }),
  };
}

/** What every change of a record sends. */
const COMMON = ['subTT', 'sr', 'extMappingJSON', 'id_site', 'tz', 'qorBT', 'json'];

/** The summary of a closing as a comment, which is kept from the tenant. */
const asComment = (closing: Parameters): Parameters => ({
  ...Object.fromEntries(Object.entries(closing).filter(([name]) => COMMON.includes(name))),
  fsbmt: 'submitComment',
  comment: closing['workSummary']!,
  commentPMO: true,
});

/** The first releases stored the URL, with a number that is no longer valid. */
function fromAddress(url: string, { module_name }: Readonly<Record<string, unknown>>) {
  const [address = '', query = ''] = url.split(/\?(.*)/s);
  const pairs = query.split('&').map((pair) => pair.split('=').map(unescape));
  const { utoken: _, ...parameters } = Object.fromEntries(pairs) as Record<string, string>;
  return { servlet: address.endsWith('PM') ? 'OBMBPM' : 'OBMB', parameters, module_name };
}

/** Later releases didn't store which parts a change touches. It follows from what the change does. */
const PARTS: Partial<Record<ChangeParameters['fsbmt'], QueuedWrite['touches']>> = {
  submitAnswersComplete: CLOSE,
  closeTask: CLOSE,
  submitCommentandClose: CLOSE,
  submitCommentandComplete: CLOSE,
  submitForm: 'form',
  submitUpdateForm: 'questions',
  submitSaveSteps: 'steps',
  submitSaveReadings: 'readings',
  submitHours: addition('labor'),
  submitAddLabor: addition('labor'),
  submitAddMaterial: addition('material'),
  addTimeCardHours: 'hours',
  submitAddImpairmentComment: addition('comment'),
  submitAddCoding: addition('coding'),
};

function partsTouchedBy(parameters: Parameters): QueuedWrite['touches'] {
  const { fsbmt, isSignature } = parameters;
  if (fsbmt === 'AddDocument') return addition(isSignature ? 'signature' : 'photo');
  if (fsbmt !== 'submitAnswers') return PARTS[fsbmt as ChangeParameters['fsbmt']] ?? [];
  const names = Object.keys(parameters).map(unescape);
  const asked = names.filter((name) => name.startsWith('q_')).map((name) => `answer ${name}`);
  // Answers to questions without a number yet share one parameter.
  return parameters['answerJSON'] ? ['answer', ...asked] : asked;
}

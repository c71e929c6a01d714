/** Reads the changes that a phone has kept, those of older versions included. */
import type { Parameters } from '../requests/builders.ts';
import { record, text } from '../text/decode.ts';
import { addition, CLOSE } from './touched-parts.ts';
import type { ChangeParameters, QueuedWrite, TouchedParts } from './write.ts';

export function decodeWrite(json: string): QueuedWrite {
  const kept = record(JSON.parse(json));
  const url = text(kept['url']);
  const write = (url ? fromAddress(url, kept) : kept) as unknown as QueuedWrite;
  return write.tells ? write : { ...write, tells: toldBy(write.parameters) };
}

/** They were kept as their address once, with a number that counts no more. */
function fromAddress(url: string, { module_name }: Readonly<Record<string, unknown>>) {
  const [address = '', query = ''] = url.split(/\?(.*)/s);
  const pairs = query.split('&').map((pair) => pair.split('=').map(unescape));
  const { utoken: _, ...parameters } = Object.fromEntries(pairs) as Record<string, string>;
  return { servlet: address.endsWith('PM') ? 'OBMBPM' : 'OBMB', parameters, module_name };
}

/**
 * Later they did not say yet what they tell. An end has to know it of those that it was checked for, and a
 * record's screen of those that it shows among others of their kind.
 */
const TOLD: Partial<Record<ChangeParameters['fsbmt'], TouchedParts>> = {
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
  addTimeCardHours: 'hours',
  submitAddImpairmentComment: addition('comment'),
  submitAddCoding: addition('coding'),
};

function toldBy(parameters: Parameters): TouchedParts {
  const { fsbmt, isSignature } = parameters;
  if (fsbmt === 'AddDocument') return addition(isSignature ? 'signature' : 'photo');
  if (fsbmt !== 'submitAnswers') return TOLD[fsbmt as ChangeParameters['fsbmt']] ?? [];
  const names = Object.keys(parameters).map(unescape);
  const asked = names.filter((name) => name.startsWith('q_')).map((name) => `answer ${name}`);
  // Those to questions that the server didn't know yet are all in one parameter.
  return parameters['answerJSON'] ? ['answer', ...asked] : asked;
}

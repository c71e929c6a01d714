/**
 * A change as the queue stores it: the parameters of a request to the server, and what the queue has to know
 * of it. The server's address, the call's number and its age are added when it is sent.
 */
import { device } from '../../device/bridge.ts';
import { CONST } from '../constants.ts';
import {
  encode,
  escapeValue,
  getCallUrl,
  type Parameters,
  type RequestProps,
} from '../requests/builders.ts';
import type { CHANGES } from '../strings/changes.ts';
import { list, record, text } from '../text/decode.ts';
import type { Part, PartKind } from './parts.ts';

/** Counters for unsent writes. */
export const BUCKETS = [
  'workorders',
  'workorders_unassigned',
  'pms',
  'incidents',
  'inspections',
  'impairments',
  'tenantcenter',
  'tenantcommunication',
  'timecards',
  'global',
] as const;
export type Bucket = (typeof BUCKETS)[number];

/** What a write sends besides its parameters. */
export type Enclosure =
  /** A photo, by its address on this device. */
  | { readonly photo: string }
  /** A PNG picture in Base64. */
  | { readonly signature: string }
  /** The template that a new inspection is made from, as JSON text. */
  | { readonly template: string };

/** Every `fsbmt` has a name for the user in `core/strings/changes.ts`. */
export type ChangeParameters = Parameters & { readonly fsbmt: keyof typeof CHANGES };

const TASK_DECISIONS: readonly unknown[] = [
  'acknowledgeTask',
  'submitArrival',
  'submitReassignTask',
  'submitStartHold',
  'submitEndHold',
  'closeTask',
  'submitCommentandClose',
  'submitCommentandComplete',
] satisfies ChangeParameters['fsbmt'][];

/** Whether this is a decision about an open work order or PM task, such as to hold or to close it. */
export const isTaskDecision = ({ fsbmt }: Parameters) => TASK_DECISIONS.includes(fsbmt);

/** Which parts of its record a change writes, such as `hold` or `answer q_12`: see `touched-parts.ts`. */
export type TouchedParts = Part | readonly Part[];

/** What the user has entered, by the labels of the form's fields. */
export type FormValues = readonly (readonly [label: string, value: string])[];

interface Options {
  readonly module_name: Bucket;
  readonly touches: TouchedParts;
  /**
   * The kinds of parts that must reach the server before this call, such as `answer` and `photo` for a
   * closing. It is sent after all waiting calls that touch them, and refused together with them.
   */
  readonly dependsOn?: readonly PartKind[];
  /**
   * Never sent before an earlier call that keeps its order, too: tenants get messages in the order of
   * writing.
   */
  readonly keepsOrder?: boolean;
  /** Shown to its author if the server refuses the change. */
  readonly formValues?: FormValues;
  /** The store key of the record that it changes. */
  readonly recordKey?: string;
  /** The record's store key before the server gave it a number. */
  readonly previousRecordKey?: string;
  /** The placeholder id of the record that it creates. */
  readonly creates?: string;
  /** Store keys of records that refer to the created one, such as the inspection that it was made from. */
  readonly referencedBy?: readonly string[];
  /** The placeholder id of what it adds to a record, such as a person. */
  readonly adds?: string;
  /** The id of what it deletes. If the creation of that is refused, the refused calls are deleted, too. */
  readonly deletes?: string;
  readonly enclosed?: Enclosure;
  /** What the user calls the record; '' or absent where they know it by its number. */
  readonly displayName?: string;
  /**
   * For a call that sends more than the user has changed: these values as the record had them before the
   * change. Such a call is rebased.
   */
  readonly base?: Parameters;
  /** These values after the change; absent for a call that must not be sent again after a lost update. */
  readonly target?: Parameters;
  /** The same for values that are only compared: what is decided next on this device is based on them. */
  readonly decided?: Parameters;
  /**
   * What is sent instead if it conflicts with what others have decided since. A call with 'drop' is deleted
   * then; without either, its author decides again.
   */
  readonly onConflict?: Parameters | 'drop';
}

export interface QueuedWrite extends Omit<Options, 'module_name' | 'dependsOn'> {
  /** For calls about other records, such as the days of a submitted week, also their store keys. */
  readonly dependsOn?: readonly string[];
  /** A log-out is no change, and not counted. */
  readonly module_name: Bucket | 'logout';
  readonly servlet: 'OBMB' | 'OBMBPM';
  /** `tz` is the time of the user's action. */
  readonly parameters: Parameters;
  /** Sends each element of a list as a parameter of its own, instead of one parameter that joins them. */
  readonly useDoubleNames?: boolean;
}

export function getPropsReq(
  parameters: ChangeParameters,
  options: Options,
  useDoubleNames = false,
): QueuedWrite {
  return write('OBMB', parameters, options, useDoubleNames);
}

/** The same for what the tenant center, the communication with tenants and new inspections write. */
export function getPropsReqPM(
  parameters: ChangeParameters,
  options: Options,
  useDoubleNames = false,
): QueuedWrite {
  return write('OBMBPM', parameters, options, useDoubleNames);
}

export function getLogoutReq(): QueuedWrite {
  return write(
    'OBMB',
    { logout: 'T', tz: Date.now() },
    { module_name: 'logout', touches: [] },
    false,
  );
}

function write(
  servlet: QueuedWrite['servlet'],
  parameters: Parameters,
  { formValues = [], onConflict, ...options }: Omit<QueuedWrite, 'servlet' | 'parameters'>,
  useDoubleNames: boolean,
): QueuedWrite {
  const asCall = (sent: Parameters) => ({ ...sent, qorBT: sent['qorBT'] || 'OB', json: 'T' });
  const filledIn = formValues.filter(([, value]) => value !== '');
  return {
    ...options,
    ...(filledIn.length > 0 && { formValues: filledIn }),
    servlet,
    parameters: asCall(parameters),
    ...(onConflict && { onConflict: onConflict === 'drop' ? onConflict : asCall(onConflict) }),
    ...(useDoubleNames && { useDoubleNames }),
  };
}

/** The placeholder ids that a call refers to: the server must know these records first. */
export function neededPlaceholders(write: QueuedWrite | undefined): readonly string[] {
  const mappings = write?.parameters['extMappingJSON'];
  return list(mappings, (one) => text(record(one)['externalMapping']));
}

/** What other calls and records know a write by. */
export type Outline = Pick<QueuedWrite, 'recordKey' | 'referencedBy' | 'creates' | 'adds'>;

/** The placeholder id by which other calls refer to what this one creates. */
export const createdPlaceholder = ({ creates, adds }: Outline) => creates ?? adds;

/** Whether a change is about the record with this store key, or creates another one from it. */
export const affectsRecord = (
  { recordKey, referencedBy = [] }: Pick<QueuedWrite, 'recordKey' | 'referencedBy'>,
  key: string,
): boolean => recordKey === key || referencedBy.includes(key);

/** The address on this device of the photo that is sent along. */
export function photoOf(write: QueuedWrite | undefined): string | undefined {
  const enclosed = write?.enclosed;
  return enclosed && 'photo' in enclosed ? enclosed.photo : undefined;
}

/** Whether a photo or a signature goes along. A weak network may not carry it, while all else is sent. */
export function sendsPicture(write: QueuedWrite | undefined): boolean {
  const enclosed = write?.enclosed;
  return enclosed !== undefined && ('photo' in enclosed || 'signature' in enclosed);
}

/** When the user acted, in milliseconds since 1970; 0 when that is not known. */
export function timeOf({ parameters }: QueuedWrite): number {
  return Number(parameters['tz']) || 0;
}

/** The URL for the current session's server, with all parameters. */
export function requestUrl(write: QueuedWrite, added: Parameters): string {
  const { servlet, parameters, useDoubleNames } = write;
  return getCallUrl(`${servlet}?${encode({ ...parameters, ...added }, useDoubleNames)}`);
}

/** In milliseconds. A file has no such limit while its upload makes progress. */
const PATIENCE = 85 * CONST.SECOND;

type Content = Pick<RequestProps, 'data' | 'form'> | undefined;

/** What the body holds besides the parameters; 'gone' if the photo is no longer on this device. */
export async function readContent({ enclosed }: QueuedWrite): Promise<Content | 'gone'> {
  if (!enclosed) return undefined;
  if ('template' in enclosed) return { data: `templateJSON=${escapeValue(enclosed.template)}` };
  const form = new FormData();
  if ('signature' in enclosed) form.set('b64data', enclosed.signature);
  else {
    const photo = await readPhoto(enclosed.photo);
    if (!photo) return 'gone';
    form.set('dfileupload', photo);
  }
  return { form };
}

/** Without other content, the parameters are sent in the body. */
export function toRequest(write: QueuedWrite, added: Parameters, content: Content): RequestProps {
  const address = requestUrl(write, added);
  const [url = '', data = ''] = address.split(/\?(.*)/s);
  const body = content ? { url: address, ...content } : { url, data };
  return { method: 'POST', timeout: PATIENCE, ...body };
}

async function readPhoto(address: string): Promise<File | undefined> {
  const photo = await device.files.read(address);
  if (!photo) return undefined;
  const name = address.slice(address.lastIndexOf('/') + 1);
  return new File([photo], name.includes('.jpg') ? name : `${name}.jpg`, { type: 'image/jpeg' });
}

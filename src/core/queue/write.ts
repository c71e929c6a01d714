/**
 * What the server is told of a change, as the queue keeps it: data without an address. To which
 * server, under which number and how late it goes is decided when it goes out.
 */
import { exec } from '../../device/bridge.ts';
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

/** Where a write counts as unsent. */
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

/** What a write brings along besides its parameters. */
export type Enclosure =
  /** A photo, by its address on this device. */
  | { readonly photo: string }
  /** A PNG picture in Base64. */
  | { readonly signature: string }
  /** The template that a new inspection is made from, as JSON text. */
  | { readonly template: string };

/** What the server is told of a change; what it does there has a name for the user, too. */
export type ChangeParameters = Parameters & { readonly fsbmt: keyof typeof CHANGES };

/** The parts of its record that a change touches, as `touched-parts.ts` has them. */
export type TouchedParts = string | readonly string[];

/** What the user has entered, under the names that the form has; empty values are left out. */
export type FormValues = readonly (readonly [label: string, value: string])[];

interface Options {
  readonly module_name: Bucket;
  readonly touches: TouchedParts;
  /**
   * Of an end: the kinds of what it was checked for, such as `answer` or `photo`; of what follows an end, that.
   * It goes out once all that waits of them has arrived, and not without it. Where other records end with it,
   * such as the days of a week, it names where they are stored, too.
   */
  readonly dependsOn?: readonly string[];
  /** It goes past no other that does so: tenants read their messages in the order in which they were written. */
  readonly keepsOrder?: boolean;
  /** So that it can be read and entered again, should the server refuse it. */
  readonly formValues?: FormValues;
  /** Where the record is stored that it changes. */
  readonly recordKey?: string;
  /** Where that was stored before the server gave it a number. */
  readonly previousRecordKey?: string;
  /** The placeholder of the record that it creates. */
  readonly creates?: string;
  /** The keys of what names that record from elsewhere, such as the inspection that it came of. */
  readonly referencedBy?: readonly string[];
  /** The placeholder of what it adds to a record, such as a person. */
  readonly adds?: string;
  /** The id of what it deletes, or the placeholder: should the server refuse to create that, nothing is left to decide. */
  readonly deletes?: string;
  readonly enclosed?: Enclosure;
  /** What the user calls the record, where its number tells them nothing; '' or absent where it does. */
  readonly displayName?: string;
  /** Of a call that tells more than the user has changed: what it would have told before that. */
  readonly base?: Parameters;
  /** What it would tell of the record from then on. */
  readonly target?: Parameters;
  /** Of one that the server has accepted: the values that were sent, should another phone put back those of `base`. */
  readonly reapply?: Parameters;
}

export interface QueuedWrite extends Omit<Options, 'module_name'> {
  /** A log-out is no change of the user's and counts nowhere. */
  readonly module_name: Bucket | 'logout';
  readonly servlet: 'OBMB' | 'OBMBPM';
  /** `tz` is the time of the user's action. */
  readonly parameters: Parameters;
  /** Each element of a list is a parameter of its own, in the place of one that joins them. */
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
  { formValues = [], ...options }: Omit<QueuedWrite, 'servlet' | 'parameters'>,
  useDoubleNames: boolean,
): QueuedWrite {
  const filledIn = formValues.filter(([, value]) => value !== '');
  return {
    ...options,
    ...(filledIn.length > 0 && { formValues: filledIn }),
    servlet,
    parameters: { ...parameters, qorBT: parameters['qorBT'] || 'OB', json: 'T' },
    ...(useDoubleNames && { useDoubleNames }),
  };
}

/**
 * The placeholders of the records made on this phone that it names: the server must have them first.
 */
export function neededPlaceholders(write: QueuedWrite | undefined): readonly string[] {
  const mappings = write?.parameters['extMappingJSON'];
  return list(mappings, (one) => text(record(one)['externalMapping']));
}

/** What others know a write by. */
export type Outline = Pick<QueuedWrite, 'recordKey' | 'referencedBy' | 'creates' | 'adds'>;

/** The placeholder by which others name what it makes. */
export const createdPlaceholder = ({ creates, adds }: Outline) => creates ?? adds;

/** Whether it changes the record that is stored there, or makes another one from it. */
export const affectsRecord = (
  { recordKey, referencedBy = [] }: Pick<QueuedWrite, 'recordKey' | 'referencedBy'>,
  key: string,
): boolean => recordKey === key || referencedBy.includes(key);

/** The address of the photo that it brings along. */
export function photoOf(write: QueuedWrite | undefined): string | undefined {
  const enclosed = write?.enclosed;
  return enclosed && 'photo' in enclosed ? enclosed.photo : undefined;
}

/** When the user acted, in milliseconds since 1970; 0 when that is not known. */
export function timeOf({ parameters }: QueuedWrite): number {
  return Number(parameters['tz']) || 0;
}

/** The address at the server of the held session, with all parameters. */
export function requestUrl(write: QueuedWrite, added: Parameters): string {
  const { servlet, parameters, useDoubleNames } = write;
  return getCallUrl(`${servlet}?${encode({ ...parameters, ...added }, useDoubleNames)}`);
}

/** In milliseconds, how long the server may take to answer. Files take as long as something moves. */
const PATIENCE = 85 * CONST.SECOND;

type Content = Pick<RequestProps, 'data' | 'form'> | undefined;

/**
 * What goes into the body beside the parameters; read first, so that the request can go out at once.
 * 'gone' for a photo that is no longer on the device.
 */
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

/** Without other content the parameters themselves are the body. */
export function toRequest(write: QueuedWrite, added: Parameters, content: Content): RequestProps {
  const address = requestUrl(write, added);
  const [url = '', data = ''] = address.split(/\?(.*)/s);
  const body = content ? { url: address, ...content } : { url, data };
  return { method: 'POST', timeout: PATIENCE, ...body };
}

async function readPhoto(address: string): Promise<File | undefined> {
  const photo = await exec('Files', 'read', [address]);
  if (!photo) return undefined;
  const name = address.slice(address.lastIndexOf('/') + 1);
  return new File([photo], name.includes('.jpg') ? name : `${name}.jpg`, { type: 'image/jpeg' });
}

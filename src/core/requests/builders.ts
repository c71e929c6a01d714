/**
 * Turns what the client wants to read or to change into a request. Every value is escaped, and an
 * address has no random part unless it writes, so that a list's address can name what is kept of it.
 */
import { getPMO } from '../session/session.ts';

export interface RequestProps {
  readonly url: string;
  /** A POST without a body of its own sends the parameters of its address as a form. */
  readonly method: 'GET' | 'POST';
  /** A form body, its values escaped. */
  readonly data?: string;
  /** In milliseconds. */
  readonly timeout?: number;
}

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

interface WriteOptions {
  /** A log-out is no change of the user's and counts nowhere. */
  readonly module_name: Bucket | 'logout';
  /** The address of a photo to upload with it. */
  readonly fileToUpload?: string;
  /** The store key of a template's text to send with it; gone once the server has it. */
  readonly templateJSONKey?: string;
  /** The store key of a signature, a PNG picture in Base64, to send with it; gone once the server has it. */
  readonly b64dataKey?: string;
}

export interface WriteProps extends RequestProps, WriteOptions {
  /** When the user acted, in milliseconds since 1970. */
  readonly tzOriginal?: number;
}

type Value = string | number | boolean;
/** Sent in this order. `tz` is the time of the user's action. */
export type Parameters = Readonly<Record<string, Value | readonly Value[]>>;

/** As the server reads it: characters above 255 as %uXXXX, and a plus sign never as itself, which means a blank there. */
export function escapeValue(value: Value): string {
  return escape(String(value)).replaceAll('+', '%2B');
}

export function getUrlBase(): string {
  const { protocol, endpoint } = getPMO();
  return `${protocol}://${endpoint}/zadader/servlet/`;
}

export function getCallUrl(call: string): string {
  return getUrlBase() + call;
}

/** A write. With `useDoubleNames` each element of a list is a parameter of its own. */
export function getPropsReq(
  parameters: Parameters,
  options: WriteOptions,
  useDoubleNames = false,
): WriteProps {
  return write('OBMB', parameters, options, useDoubleNames);
}

/** The same for what the tenant center, the communication with tenants and new inspections write. */
export function getPropsReqPM(
  parameters: Parameters,
  options: WriteOptions,
  useDoubleNames = false,
): WriteProps {
  return write('OBMBPM', parameters, options, useDoubleNames);
}

function write(
  servlet: string,
  parameters: Parameters,
  options: WriteOptions,
  useDoubleNames: boolean,
): WriteProps {
  const all = {
    ...parameters,
    qorBT: parameters['qorBT'] || 'OB',
    json: 'T',
    // The server applies a write once, however often it arrives under the same number. Of thousands
    // drawn at random two would be the same: the queue puts the call's own number here.
    utoken: Math.floor(Math.random() * 100_000_000),
  };
  const { tz } = parameters;
  return {
    ...options,
    ...(typeof tz === 'number' && { tzOriginal: tz }),
    method: 'POST',
    url: getCallUrl(`${servlet}?${encode(all, useDoubleNames)}`),
  };
}

/** Parameters as they stand in an address or a form. */
export function encode(parameters: Parameters, useDoubleNames = false): string {
  return Object.entries(parameters)
    .flatMap(([name, value]) => {
      if (typeof value !== 'object') return `${name}=${escapeValue(value)}`;
      const values = value.map(escapeValue);
      return useDoubleNames
        ? values.map((element) => `${name}=${element}`)
        : `${name}=${values.join(',')}`;
    })
    .join('&');
}

export function getReadReq(parameters: Parameters, servlet = 'OBMB'): RequestProps {
  return { method: 'GET', url: getCallUrl(`${servlet}?${encode(parameters)}`) };
}

export function getQuickSizes(): RequestProps {
  return getReadReq({ qorBT: 'OB', json: 'T', subTT: 'QuickSizes' });
}

const WO_LIST = { json: 'T', subTT: 'WOList' };
const idsOnlyIf = (idsOnly: boolean) => (idsOnly ? { ids_only: 1 } : {});
const siteIf = (buildingId: string) => (Number(buildingId) > 0 ? { id_site: buildingId } : {});

export function getMyWorkOrders(idsOnly: boolean): RequestProps {
  return getReadReq({ qorBT: 'OB', ...WO_LIST, ...idsOnlyIf(idsOnly) });
}

/** Without a building, or with '0', those of all buildings. */
export function getUnassignedWorkOrders(buildingId: string, idsOnly: boolean): RequestProps {
  const site = siteIf(buildingId);
  return getReadReq({
    qorBT: 'OB',
    qt: 'qtua',
    ...('id_site' in site ? {} : { QORSrch: 'searching...' }),
    ...WO_LIST,
    ...site,
    ...idsOnlyIf(idsOnly),
  });
}

export function getWorkOrdersByBuilding(
  buildingId: string,
  idsOnly: boolean,
  place: { floor?: string; suite?: string; inOfficeLocation?: string } = {},
): RequestProps {
  const { floor = '', suite = '', inOfficeLocation = '' } = place;
  return getReadReq({
    qorBT: 'OB',
    qt: 'qtbb',
    ...WO_LIST,
    id_site: buildingId,
    ...idsOnlyIf(idsOnly),
    srchFloor: floor,
    srchSuite: suite === '0' ? '' : suite,
    qormlt: inOfficeLocation,
  });
}

export function getWorkOrdersByTenant(tenantId: string, buildingId: string, idsOnly: boolean) {
  return getFiltered('qtbb', { srchCompany: tenantId }, buildingId, idsOnly);
}

/** `issueType` is its display text. */
export function getWorkOrdersByIssueType(issueType: string, buildingId: string, idsOnly: boolean) {
  return getFiltered('qtbi', { srchIssueType: issueType }, buildingId, idsOnly);
}

export function getWorkOrdersByAssignee(assignee: string, buildingId: string, idsOnly: boolean) {
  return getFiltered('qtba', { srchAssignee: assignee }, buildingId, idsOnly);
}

function getFiltered(
  qt: string,
  filter: Parameters,
  buildingId: string,
  idsOnly: boolean,
): RequestProps {
  return getReadReq({
    qorBT: 'OB',
    qt,
    ...WO_LIST,
    ...filter,
    ...idsOnlyIf(idsOnly),
    ...siteIf(buildingId),
  });
}

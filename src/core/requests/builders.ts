/**
 * Builds the requests that read data. Every value is escaped. The same parameters always give the same URL,
 * so that a list can be stored under it.
 */
import type { Endpoint } from '../session/endpoint.ts';
import { getPMO } from '../session/session.ts';

export interface RequestProps {
  readonly url: string;
  readonly method: 'GET' | 'POST';
  /** A form body, its values escaped. */
  readonly data?: string;
  /** Instead of `data`. It may take as long as it needs while it makes progress. */
  readonly form?: FormData;
  /** In milliseconds. */
  readonly timeout?: number;
  /** Lets other requests go first where the browser makes them wait for each other. */
  readonly priority?: 'low';
  /** In milliseconds until the reply begins, for a read that the user can do without. */
  readonly firstByteTimeout?: number;
}

type Value = string | number | boolean;
/** Sent in this order. */
export type Parameters = Readonly<Record<string, Value | readonly Value[]>>;

/**
 * Escapes a value for this server: characters above 255 as %uXXXX, and a plus sign, which would be a blank.
 */
export function escapeValue(value: Value): string {
  return escape(String(value)).replaceAll('+', '%2B');
}

export function getUrlBase({ protocol, endpoint }: Endpoint = getPMO()): string {
  return `${protocol}://${endpoint}/zadader/servlet/`;
}

export function getCallUrl(call: string): string {
  return getUrlBase() + call;
}

/**
 * Parameters as they stand in an address or a form. With `useDoubleNames` each element of a list is a
 * parameter of its own.
 */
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

/** The change codes of the user's buildings. */
export function getBuildingUpdates(): RequestProps {
  return getReadReq({ qorBT: 'OB', json: 'T', subTT: 'GetBuildingUpdates', exclude_tenants: 1 });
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

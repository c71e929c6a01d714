/**
 * Reads the stored buildings. What was read stays in memory until it changes, so that pickers over hundreds
 * of buildings open at once.
 */
import { list, record } from '../core/text/decode.ts';
import { getPMO } from '../core/session/session.ts';
import { Stored, storedByKey } from '../core/store/stored.ts';
import { type Building, decodeBuilding } from './building.ts';

/** What the summaries of all buildings have besides their names, for screens that need no full record. */
export const SUMMARIES = {
  names: [],
  namesForImpairments: ['hasImpairmentModule', 'buildingHours', 'buildingAddress'],
  hasInspectionsModule: ['hasInspectionsModule'],
  isSplitBillingEnabled: ['isSplitBillingEnabled'],
  allowMaterialCreate: ['allowMaterialCreate'],
  hasMobileTimeTracking: [
    'hasMobileTimeTracking',
    'mobileTimeTrackingMinHrs',
    'mobileTimeTrackingIncrHrs',
  ],
  assignees: ['assignees'],
  issueTypes: ['issueTypes'],
  incidentTypes: ['incidentTypes'],
} as const satisfies Record<string, readonly (keyof Building)[]>;

export type SummaryType = keyof typeof SUMMARIES;
export type Summary<T extends SummaryType> = Pick<
  Building,
  'buildingId' | 'buildingName' | (typeof SUMMARIES)[T][number]
>;

/** The store key of a building, or of what `tg` names of it. */
export function getBuildingTag(buildingId: string, tg = ''): string {
  return `building_${buildingId}_${getPMO().id}${tg && `_${tg}`}`;
}

export function getSummaryTag(type: SummaryType): string {
  return `building_summary_${type}_${getPMO().id}`;
}

const summaries = new Map(
  (Object.keys(SUMMARIES) as SummaryType[]).map((type) => [
    type,
    new Stored<readonly Building[]>(
      () => getSummaryTag(type),
      (rows) => list(rows, decodeBuilding),
      [],
    ),
  ]),
);

/** One row for each building, in the organization's order. */
export function getPartialBuildingList<T extends SummaryType>(
  type: T,
): Promise<readonly Summary<T>[]> {
  return summaries.get(type)!.read();
}

const readBuilding = storedByKey((json): Building | undefined => {
  const [building] = list(record(json)['data'], decodeBuilding);
  return building;
});

/** The full record; undefined if it is not on the device. */
export function getBuilding(buildingId: string): Promise<Building | undefined> {
  return readBuilding(getBuildingTag(buildingId));
}

/** The same as a source to watch: the building may be loaded while a form that needs it is open. */
export const buildingSource = (buildingId: string) => ({
  keys: [getBuildingTag(buildingId)],
  read: () => getBuilding(buildingId),
});

/** A user with one building isn't asked to choose one. */
export async function isOneBuildingUser(): Promise<boolean> {
  return (await getPartialBuildingList('names')).length === 1;
}

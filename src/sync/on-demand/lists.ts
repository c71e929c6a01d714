/** The lists that the server is asked about while the client doesn't fetch them by itself. */

/** In the order in which the server is asked. */
export const LISTS = {
  workorders: { stamp: 'wo_ts', changed: 'WorkOrders' },
  workorders_unassigned: { stamp: 'unwo_ts', changed: 'UnassignedWorkOrders' },
  inspections: { stamp: 'insp_ts', changed: 'Inspections' },
  incidents: { stamp: 'inc_ts', changed: 'Incidents' },
  pms: { stamp: 'task_ts', changed: 'PMTask' },
  timecards: { stamp: 'tc_ts', changed: 'TimeCards' },
  impairments: { stamp: 'impair_ts', changed: 'Impairment' },
} as const;

export type ListName = keyof typeof LISTS;

/** Where it is told which records the device has, in the order in which it reads that. */
export const IDS = {
  workorders: 'wo_ids',
  workorders_unassigned: 'unwo_ids',
  incidents: 'inc_ids',
  pms: 'task_ids',
  inspections: 'insp_ids',
  impairments: 'impair_ids',
} as const satisfies Partial<Record<ListName, string>>;

export type ListWithIds = keyof typeof IDS;
export const LISTS_WITH_IDS = Object.keys(IDS) as ListWithIds[];

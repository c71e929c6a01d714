/** The lists that a poll asks the server about, with the names of its parameters. */

/** By list, in the order of the request: the parameter of its time stamp, and its member of the reply. */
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

/** By list: the parameter with the ids of its stored records. The server expects this order. */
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

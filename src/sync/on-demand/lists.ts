/** The lists that the server is asked about while the client doesn't fetch them by itself. */

/** In the order in which the server is asked. */
export const LISTS = {
  workorders: { stamp: 'wo_ts', ids: 'wo_ids', changed: 'WorkOrders' },
  workorders_unassigned: { stamp: 'unwo_ts', ids: 'unwo_ids', changed: 'UnassignedWorkOrders' },
  inspections: { stamp: 'insp_ts', ids: 'insp_ids', changed: 'Inspections' },
  incidents: { stamp: 'inc_ts', ids: 'inc_ids', changed: 'Incidents' },
  pms: { stamp: 'task_ts', ids: 'task_ids', changed: 'PMTask' },
  timecards: { stamp: 'tc_ts', changed: 'TimeCards' },
  impairments: { stamp: 'impair_ts', ids: 'impair_ids', changed: 'Impairment' },
} as const;

export type ListName = keyof typeof LISTS;

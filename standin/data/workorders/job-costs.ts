/** Job costs: the lists of what they can be booked to, and the costs of one job. */

interface Coding {
  readonly id: number;
  readonly amount: string;
  readonly propertyId: string;
  readonly accountNum: string;
  readonly jobNumber: string;
  readonly costCode: string;
}

/**
 * The numbers and choices travel as text: `costType` and `jobStatus` hold ids from JOB_COST_LISTS,
 * so '2' as a type means Fixed Price.
 */
export interface JobCost {
  readonly cost: string;
  readonly costType: string;
  /** Such as 03/04/2024. */
  readonly targetCompletion: string;
  readonly jobStatus: string;
  readonly codings: readonly Coding[];
}

/**
 * Repeats the code in the name, so P100: 'Portfolio' becomes id 'P100' with name 'P100 Portfolio'.
 * Whole-number keys such as 6010 come out in ascending order, wherever they are written.
 */
const codes = (rows: Readonly<Record<string, string>>) =>
  Object.entries(rows).map(([id, name]) => ({ id, name: `${id} ${name}` }));

export const JOB_COST_LISTS = {
  jobCosting: true,
  costTypes: [
    { id: '1', name: 'Estimated' },
    { id: '2', name: 'Fixed Price' },
    { id: '3', name: 'Time and Material' },
  ],
  jobStatus: [
    { id: '1', name: 'Planned' },
    { id: '2', name: 'In Progress' },
    { id: '3', name: 'Invoiced' },
  ],
  defaultJobStatus: 1,
  jobcostPropertyIds: codes({ P100: 'Portfolio', P200: 'Garages' }),
  jobcostAccountNums: codes({ 6010: 'Repairs', 6020: 'Contract Services', 7100: 'Capital Work' }),
  jobcostJobNums: [{ id: '', name: '-- None --' }, ...codes({ J77: 'Lobby', J81: 'Chiller' })],
  jobcostCostCodes: [{ id: '', name: '-- None --' }, ...codes({ C10: 'Labor', C20: 'Material' })],
};

/** Every third building books its jobs. */
export function booksJobs({ id }: { readonly id: number }): boolean {
  // Ids 2, 5 and 8 book their jobs, 3 and 4 don't.
  return id % 3 === 2;
}

/**
 * makeWorkOrder gives this same object to every order, so a new cost has to replace it, not write
 * into it.
 */
export const NO_COST: JobCost = {
  cost: '0',
  costType: '1',
  targetCompletion: '',
  jobStatus: '1',
  codings: [],
};

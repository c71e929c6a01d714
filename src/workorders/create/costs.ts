/** The job costs of a new work order, for buildings that book jobs. */
import type { Fault } from '../../kit/controls/fault.ts';
import type { Session } from '../../core/session/session.ts';
import { formatDate } from '../../core/text/dates.ts';
import {
  codingShown,
  costsShown,
  faultInCoding,
  faultInCosts,
  type CodingLists,
  type JobCost,
} from '../../records/costs/job-cost.ts';
import type { Entered } from './entered.ts';

/** The costs as the form shows them. The choices depend on the type of issue, so an entry may be replaced. */
export function jobCostOf(
  { costs, codings }: Entered,
  lists: CodingLists,
  session: Session,
): JobCost {
  const proposed = {
    cost: '0',
    costType: '',
    targetCompletion: formatDate(new Date()),
    jobStatus: session.defaultJobStatus,
  };
  return {
    ...costsShown({ ...proposed, ...costs }, session),
    codings: codings.map((coding) => codingShown(coding, lists)),
  };
}

/** Accepts "42 dollars" as 42. NaN if the text begins with no number, and for "1,200", which isn't 1. */
export function parsedCosts(costs: JobCost): JobCost {
  const isOneNumber = !/\d[^\d.]+\d/.test(costs.cost);
  return { ...costs, cost: String(isOneNumber ? Number.parseFloat(costs.cost) : NaN) };
}

/** The ids of the fields for the costs, and of those for a coding by its index. */
export const COST_IDS = {
  cost: 'txtNewWOCost',
  costType: 'ddNewWOCostType',
  targetCompletion: 'dateNewWOTargetCompletion',
  jobStatus: 'ddNewWOJobStatus',
} as const;

export const codingIds = (index: number) =>
  ({
    amount: `jobcostCoding_amount_${index}`,
    propertyId: `jobcostCoding_propertyid_${index}`,
    accountNum: `jobcostCoding_acctnum_${index}`,
    jobNumber: `jobcostCoding_jobnum_${index}`,
    costCode: `jobcostCoding_costcode_${index}`,
  }) as const;

export function faultInJobCost(
  costs: JobCost,
  lists: CodingLists,
  session: Session,
): Fault | undefined {
  const faults = costs.codings.map((coding, index) =>
    faultInCoding(codingIds(index), coding, lists, index + 1),
  );
  return faultInCosts(COST_IDS, parsedCosts(costs), session) ?? faults.find(Boolean);
}

export function costParameters(costs: JobCost) {
  const codings = costs.codings.map((coding, index) => ({
    [`jobcostCoding_amount_${index}`]: coding.amount,
    [`jobcostCoding_propertyid_${index}`]: coding.propertyId,
    [`jobcostCoding_acctnum_${index}`]: coding.accountNum,
    [`jobcostCoding_jobnum_${index}`]: coding.jobNumber,
    [`jobcostCoding_costcode_${index}`]: coding.costCode,
  }));
  return {
    jc_cost: parsedCosts(costs).cost,
    jc_cost_type: costs.costType,
    jc_target_completion: costs.targetCompletion,
    jc_job_status: costs.jobStatus,
    ...(Object.assign({}, ...codings) as Record<string, string>),
  };
}

/** What a new work order costs the organization's own books, where its building books its jobs. */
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

/** As it is shown: other types of issues may have other accounts. */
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

/** 42 for 42 dollars; what begins with no number is none, and neither is 1,200: it isn't 1. */
export function parsedCosts(costs: JobCost): JobCost {
  const isOne = !/\d[^\d.]+\d/.test(costs.cost);
  return { ...costs, cost: String(isOne ? Number.parseFloat(costs.cost) : NaN) };
}

/** The fields of the costs, and those of a coding by its index. */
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

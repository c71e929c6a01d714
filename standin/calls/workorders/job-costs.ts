/** The costs of a work order, and the codings that split them. */
import type { WorkOrder } from '../../data/records.ts';
import type { Asked } from '../route.ts';

export function saveCosts(order: WorkOrder, { parameters }: Asked): string {
  order.jobCost = {
    ...order.jobCost,
    cost: parameters.get('jc_cost') ?? '',
    costType: parameters.get('jc_cost_type') ?? '',
    targetCompletion: parameters.get('jc_target_completion') ?? '',
    jobStatus: parameters.get('jc_job_status') ?? '',
  };
  return 'Job costing details saved';
}

/** A new work order has several codings, each with its index in the names of its parameters. */
export function addCoding(order: WorkOrder, { data, parameters }: Asked, place = 0): string {
  const sent = (name: string) => parameters.get(`jobcostCoding_${name}_${place}`) ?? '';
  const coding = {
    id: ++data.lastId,
    amount: sent('amount'),
    propertyId: sent('propertyid'),
    accountNum: sent('acctnum'),
    jobNumber: sent('jobnum'),
    costCode: sent('costcode'),
  };
  order.jobCost = { ...order.jobCost, codings: [...order.jobCost.codings, coding] };
  return 'Codings added';
}

export function deleteCoding(order: WorkOrder, { parameters }: Asked): string | undefined {
  const given = Number(parameters.get('djcc'));
  if (!order.jobCost.codings.some(({ id }) => id === given)) return undefined;
  const codings = order.jobCost.codings.filter(({ id }) => id !== given);
  order.jobCost = { ...order.jobCost, codings };
  return 'Codings deleted';
}

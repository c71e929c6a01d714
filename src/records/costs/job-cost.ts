/**
 * The costs of a job as the organization books them: a total, and codings that split it. A coding that was
 * added here has a placeholder for its id until the server assigns one.
 */
import type { Building } from '../../buildings/building.ts';
import type { FormValues } from '../../core/queue/write.ts';
import type { Session } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { firstFault, type Fault } from '../../kit/controls/fault.ts';
import { canBeChosen, id, list, record, text, type Named } from '../../core/text/decode.ts';
import { isDate } from '../../core/text/validators.ts';

export interface Costs {
  readonly cost: string;
  readonly costType: string;
  /** Such as 03/04/2024. */
  readonly targetCompletion: string;
  readonly jobStatus: string;
}

export interface Coding {
  readonly id: string;
  readonly amount: string;
  readonly propertyId: string;
  readonly accountNum: string;
  readonly jobNumber: string;
  readonly costCode: string;
}

export interface JobCost extends Costs {
  readonly codings: readonly Coding[];
}

/** Undefined for a record whose job isn't booked. */
export function decodeJobCost(value: unknown): JobCost | undefined {
  const fields = record(value);
  if (Object.keys(fields).length === 0) return undefined;
  return {
    cost: text(fields['cost']),
    costType: id(fields['costType']),
    targetCompletion: text(fields['targetCompletion']),
    jobStatus: id(fields['jobStatus']),
    codings: list(fields['codings'], (coding) => {
      const row = record(coding);
      return {
        id: id(row['id']),
        amount: text(row['amount']),
        propertyId: id(row['propertyId']),
        accountNum: id(row['accountNum']),
        jobNumber: id(row['jobNumber']),
        costCode: id(row['costCode']),
      };
    }),
  };
}

export const costParameters = (costs: Costs) => ({
  jc_cost: Number(costs.cost),
  jc_cost_type: costs.costType,
  jc_target_completion: costs.targetCompletion,
  jc_job_status: costs.jobStatus,
});

export function newCoding(): Coding {
  return {
    id: `VANTROCODING_${Math.random()}_X_${Math.random()}`,
    amount: '',
    propertyId: '',
    accountNum: '',
    jobNumber: '',
    costCode: '',
  };
}

/** The parts of a coding besides its amount, with their labels. */
export const CODING_PARTS = [
  ['propertyId', STRINGS.PROPERTY_ID],
  ['accountNum', STRINGS.ACCOUNT_NUMBER],
  ['jobNumber', STRINGS.JOB_NUMBER],
  ['costCode', STRINGS.COST_CODE],
] as const;

export const sayCoding = (coding: Omit<Coding, 'id'>): FormValues => [
  [STRINGS.AMOUNT, `$${coding.amount}`],
  ...CODING_PARTS.map(([part, label]) => [label, coding[part]] as const),
];

/** The choices for each part of a coding. */
export type CodingLists = Readonly<
  Record<Exclude<keyof Coding, 'id' | 'amount'>, readonly Named[]>
>;

/** If the building or the type of issue has a code of its own, that is the only choice. */
export function codingLists(
  session: Session,
  building: Building | undefined,
  issueTypeId: string,
): CodingLists {
  const issueType = building?.issueTypes.find((type) => type.id === issueTypeId);
  const only = (code = '') => canBeChosen({ id: code }) && [{ id: code, name: code }];
  return {
    propertyId: only(building?.propertyId) || session.jobcostPropertyIds,
    accountNum: only(issueType?.accountCode) || session.jobcostAccountNums,
    jobNumber: session.jobcostJobNums,
    costCode: session.jobcostCostCodes,
  };
}

/** The chosen row; the first one if nothing is chosen or the choice is no longer there. */
const rowShown = (rows: readonly Named[], chosen: string) =>
  rows.some(({ id }) => id === chosen) ? chosen : (rows[0]?.id ?? '');

/** The costs as their fields show them. */
export const costsShown = (costs: Costs, { costTypes, jobStatus }: Session): Costs => ({
  ...costs,
  costType: rowShown(costTypes, costs.costType),
  jobStatus: rowShown(jobStatus, costs.jobStatus),
});

/**
 * A record's booked costs with the user's changes. A value that they haven't changed stays as it was booked,
 * even if it has no field or is no longer listed.
 */
export function withChangedCosts(booked: Costs, changed: Partial<Costs>, session: Session): Costs {
  const costs = { ...booked, ...changed };
  const shown = costsShown(costs, session);
  const stays = (part: 'costType' | 'jobStatus', rows: readonly Named[]) =>
    !rows.some(canBeChosen) || (costs[part] === booked[part] && canBeChosen({ id: booked[part] }));
  return {
    ...shown,
    ...(stays('costType', session.costTypes) && { costType: booked.costType }),
    ...(stays('jobStatus', session.jobStatus) && { jobStatus: booked.jobStatus }),
  };
}

/** The coding as its fields show it. */
export function codingShown(coding: Coding, lists: CodingLists): Coding {
  const shown = Object.entries(lists).map(([part, rows]) => [
    part,
    rowShown(rows, coding[part as keyof CodingLists]),
  ]);
  return { ...coding, ...(Object.fromEntries(shown) as Partial<Coding>) };
}

const isMissing = (chosen: string) => chosen === '' || chosen === '0';

/** Nobody has to choose where there is nothing to choose from. */
const lacksChoice = (chosen: string, rows: readonly Named[]) =>
  isMissing(chosen) && rows.some(canBeChosen);

/** 42 and -3, but neither 12.5 nor 1e3. */
function isWhole(typed: string, longest: number): boolean {
  return typed.length <= longest && Number.parseInt(typed, 10) === Number(typed);
}

/** The ids of the fields, by what they hold. */
type Ids<Part extends string> = Readonly<Record<Part, string>>;

/** What the user has to correct first. */
export function faultInCosts(
  ids: Ids<keyof Costs>,
  { cost, costType, targetCompletion, jobStatus }: Costs,
  session: Session,
): Fault | undefined {
  return firstFault([
    [isMissing(cost.trim()), STRINGS.COST_REQUIRED, ids.cost],
    [!isWhole(cost, 15), STRINGS.COST_MUST_BE_VALID_NUM, ids.cost],
    [lacksChoice(costType, session.costTypes), STRINGS.COST_TYPE_REQUIRED, ids.costType],
    [!isDate(targetCompletion), STRINGS.DATE_CORRECT_FORMAT, ids.targetCompletion],
    [lacksChoice(jobStatus, session.jobStatus), STRINGS.JOB_STATUS_REQUIRED, ids.jobStatus],
  ]);
}

/** The same for a coding. With `number`, from 1, the text says which of several it is. */
export function faultInCoding(
  ids: Ids<'amount' | 'propertyId' | 'accountNum'>,
  { amount, propertyId, accountNum }: Coding,
  lists: CodingLists,
  number?: number,
): Fault | undefined {
  const { IS_REQUIRED, MUST_BE_VALID_NUM } = STRINGS;
  const say = (alone: string, words: string, what: string) =>
    number === undefined ? alone : `${words}${number}${what}`;
  return firstFault([
    [
      Number(amount) === 0,
      say(STRINGS.AMOUNT_REQUIRED, STRINGS.AMOUNT_IN_JOB_COST, IS_REQUIRED),
      ids.amount,
    ],
    [
      !isWhole(amount, 8),
      say(STRINGS.AMOUNT_VALID_NUM, STRINGS.AMOUNT_IN_JOB_COST, MUST_BE_VALID_NUM),
      ids.amount,
    ],
    [
      lacksChoice(propertyId, lists.propertyId),
      say(STRINGS.PROP_ID_REQUIRED, STRINGS.PROP_ID_JOB_COST, IS_REQUIRED),
      ids.propertyId,
    ],
    [
      lacksChoice(accountNum, lists.accountNum),
      say(STRINGS.ACC_NUM_REQUIRED, STRINGS.ACC_NUM_JOB_COST, IS_REQUIRED),
      ids.accountNum,
    ],
  ]);
}

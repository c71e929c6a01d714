/** What the user has entered for a new work order. It is one draft; all else on the form follows from it. */
import type { Coordinates } from '../../device/services.ts';
import { hasAnswers, type Answers } from '../../forms/question.ts';
import type { EnteredPhoto } from '../../photos/new-photos.ts';
import type { Coding, Costs } from '../../records/costs/job-cost.ts';
import type { WorkOrderSeed } from '../../records/new-work-order.ts';

/** Ids and texts are null as long as the user hasn't touched the field. */
export interface Entered {
  /** What the form was opened with. */
  readonly seed: Partial<WorkOrderSeed>;
  readonly building: string | null;
  readonly tenant: string | null;
  readonly contact: string | null;
  readonly category: string | null;
  readonly issueType: string | null;
  readonly suite: string | null;
  readonly floor: string | null;
  readonly location: string | null;
  readonly assignee: string | null;
  readonly details: string | null;
  readonly isInformed: boolean;
  readonly isProactive: boolean;
  /** The answers to the organization's questions about the type of issue, and in the type's own form. */
  readonly answers: Answers;
  readonly formAnswers: Answers;
  readonly costs: Partial<Costs> | null;
  readonly codings: readonly Coding[];
  readonly photos: readonly EnteredPhoto[];
  readonly position: Coordinates | null;
}

export const UNTOUCHED: Entered = {
  seed: {},
  building: null,
  tenant: null,
  contact: null,
  category: null,
  issueType: null,
  suite: null,
  floor: null,
  location: null,
  assignee: null,
  details: null,
  isInformed: false,
  isProactive: false,
  answers: {},
  formAnswers: {},
  costs: null,
  codings: [],
  photos: [],
  position: null,
};

const NO_TYPE = { issueType: null, answers: {}, formAnswers: {} };

/** Whether a choice clears costs or answers that the user has entered. */
export function clearsEntered(choice: Partial<Entered>, entered: Entered): boolean {
  const { answers, formAnswers, costs, codings } = entered;
  const hasCosts = costs !== null || codings.length > 0;
  if ('building' in choice && hasCosts) return true;
  return 'issueType' in choice && [answers, formAnswers].some(hasAnswers);
}

/** The choice with the fields that it clears, since another building has other tenants, for instance. */
export const chooseBuilding = (building: string): Partial<Entered> => ({
  ...NO_TYPE,
  building,
  tenant: null,
  contact: null,
  category: null,
  suite: null,
  assignee: null,
  isProactive: false,
  costs: null,
  codings: [],
});
export const chooseCategory = (category: string): Partial<Entered> => ({ ...NO_TYPE, category });
export const chooseIssueType = (issueType: string): Partial<Entered> => ({
  ...NO_TYPE,
  category: null,
  issueType,
});

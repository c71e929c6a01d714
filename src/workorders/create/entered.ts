/** What the user has entered for a new work order: one draft, from which all else on the form follows. */
import type { Coordinates } from '../../device/services.ts';
import { hasAnswers, type Answers } from '../../forms/question.ts';
import type { EnteredPhoto } from '../../photos/new-photos.ts';
import type { Coding, Costs } from '../../records/costs/job-cost.ts';
import type { WorkOrderSeed } from '../../records/new-work-order.ts';

/** Null for what the user hasn't touched: ids, and texts. */
export interface Entered {
  /** What the order began with. */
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
  /** To the organization's questions about the type of issue, and in the type's own form. */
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

/** Whether a choice takes along what the user has entered about the one before. */
export function clearsEntered(choice: Partial<Entered>, entered: Entered): boolean {
  const { answers, formAnswers, costs, codings } = entered;
  const hasCosts = costs !== null || codings.length > 0;
  if ('building' in choice && hasCosts) return true;
  return 'issueType' in choice && [answers, formAnswers].some(hasAnswers);
}

/** What goes with a choice: another building has other tenants, another type other questions. */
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

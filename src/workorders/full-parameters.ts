/** What some changes of a work order tell the server besides what the user has changed. */
import { answersBeside } from '../forms/custom-questions.ts';
import { answersTo } from '../forms/question.ts';
import { formParameters, questionsOf as fieldsOf } from '../forms/work-order-form.ts';
import { costParameters } from '../records/costs/job-cost.ts';
import type { Parameters } from '../core/requests/builders.ts';
import type { FullParameters } from '../records/save.ts';
import type { WorkOrder } from './work-order.ts';

const statusOf = ({ status }: WorkOrder) => ({ qorsrstatus: status });
const criticalOf = ({ alert }: WorkOrder) => ({ prm_alert: alert || '' });

export const FULL_PARAMETERS: FullParameters<WorkOrder> = {
  submitComment: statusOf,
  submitHours: statusOf,
  submitChangeStatus: (order) => ({ flag: order.flagSelected, ...criticalOf(order) }),
  submitStartHold: criticalOf,
  submitEndHold: (order, told) => ('prm_alert' in told ? criticalOf(order) : undefined),
  submitSaveDetails: ({ details }) => ({ prm_details: details.trim() }),
  submitForm: ({ formData }) => formParameters(formData, answersTo(fieldsOf(formData), {})),
  submitUpdateForm: ({ questions }, told) => answersBeside(told, questions),
  submitCosts: ({ jobCostData }) => jobCostData && costParameters(jobCostData),
};

/** A comment would be there twice, and another type takes the answers to its questions along. */
export const mustNotRepeat = (told: Parameters) => 'comment' in told || 'id_issue' in told;

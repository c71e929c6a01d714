/** What some changes of a work order tell the server besides what the user has changed. */
import { answersBeside } from '../forms/custom-questions.ts';
import { answersTo } from '../forms/question.ts';
import { formParameters, questionsOf as fieldsOf } from '../forms/work-order-form.ts';
import { costParameters } from '../records/costs/job-cost.ts';
import type { Whole } from '../records/save.ts';
import type { WorkOrder } from './work-order.ts';

const statusOf = ({ status }: WorkOrder) => ({ qorsrstatus: status });

export const WHOLE: Whole<WorkOrder> = {
  submitComment: statusOf,
  submitHours: statusOf,
  submitForm: ({ formData }) => formParameters(formData, answersTo(fieldsOf(formData), {})),
  submitUpdateForm: ({ questions }, told) => answersBeside(told, questions),
  submitCosts: ({ jobCostData }) => jobCostData && costParameters(jobCostData),
};

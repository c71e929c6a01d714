/** How changes of a work order go together with what the server has by then. */
import { presentAnswers } from '../forms/custom-questions.ts';
import { answersTo } from '../forms/question.ts';
import { formParameters, questionsOf as fieldsOf } from '../forms/work-order-form.ts';
import { costParameters } from '../records/costs/job-cost.ts';
import { mergeChanges } from '../core/queue/sending/merge.ts';
import { isTaskDecision } from '../core/queue/write.ts';
import type { Parameters } from '../core/requests/builders.ts';
import { BASIS, conflictWith, keepingSummaries } from '../records/decisions.ts';
import type { FullParameters, Rebasing } from '../records/save.ts';
import { assigneeOf, isOpen, type WorkOrder } from './work-order.ts';

// `qorsrstatus` is sent; `status` and `assignee` are only compared, as the basis of a decision.
const statusOf = ({ status }: WorkOrder) => ({ qorsrstatus: status });
const assigneeIn = ({ assignToSelected }: WorkOrder) => ({ assignee: assignToSelected });
const statusAndSummary = ({ status, workSummary }: WorkOrder) => ({ status, workSummary });
const criticalOf = ({ alert }: WorkOrder) => ({ prm_alert: alert || '' });

const FULL_PARAMETERS: FullParameters<WorkOrder> = {
  submitComment: statusOf,
  submitHours: statusOf,
  submitChangeStatus: (order) => ({ flag: order.flagSelected, ...criticalOf(order) }),
  submitStartHold: (order) => ({ ...criticalOf(order), status: order.status }),
  submitEndHold: (order, sent) => ({
    ...('prm_alert' in sent && criticalOf(order)),
    status: order.status,
  }),
  submitReassignTask: (order) => ({ status: order.status, ...assigneeIn(order) }),
  acknowledgeTask: assigneeIn,
  submitArrival: assigneeIn,
  closeTask: statusAndSummary,
  submitCommentandClose: statusAndSummary,
  submitCommentandComplete: statusAndSummary,
  submitSaveDetails: ({ details }) => ({ prm_details: details.trim() }),
  submitForm: ({ formData }) => formParameters(formData, answersTo(fieldsOf(formData), {})),
  submitUpdateForm: ({ questions }, sent) => presentAnswers(sent, questions),
  submitCosts: ({ jobCostData }) => jobCostData && costParameters(jobCostData),
};

/**
 * Sent twice, a decision would overrule others, a comment would appear twice, and a new type of issue would delete
 * answers.
 */
const mustNotRepeat = (sent: Parameters) =>
  isTaskDecision(sent) || 'comment' in sent || 'id_issue' in sent;

export const REBASING: Rebasing<WorkOrder> = {
  fullParameters: FULL_PARAMETERS,
  compareOnly: BASIS,
  merge: keepingSummaries(mergeChanges),
  conflict: (order, write) =>
    conflictWith({ ...order, isOpen: isOpen(order), assignee: assigneeOf(order) }, write),
  mustNotRepeat,
};

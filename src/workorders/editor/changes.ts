/**
 * All changes of a work order: the parameters for the server, the parts of the record that they touch, how
 * the record changes, and the pending entry in its history.
 */
import { ASSIGNMENT, addition, CLOSE } from '../../core/queue/touched-parts.ts';
import { dateToQor } from '../../core/text/dates.ts';
import type { Named } from '../../core/text/decode.ts';
import { getPMO, type Session } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import type { Coordinates } from '../../device/services.ts';
import type { Comment } from '../../records/comments/comment-fields.ts';
import {
  costParameters,
  sayCoding,
  type Coding,
  type Costs,
  type JobCost,
} from '../../records/costs/job-cost.ts';
import { drawId } from '../../photos/upload.ts';
import { assignmentParameters, type Assignment } from '../../records/reassign/assignment.ts';
import { isPlaceholder } from '../../records/reference.ts';
import type * as records from '../../records/save.ts';
import type { WorkSummary } from '../../records/summary/work-summary.ts';
import { questionsOf, questionsWithAnswers } from '../../forms/custom-questions.ts';
import { sayAnswers, type Answers } from '../../forms/question.ts';
import { attach, type Template } from '../../forms/templates.ts';
import { formWithAnswers, NO_FORM, questionsOf as fieldsOf } from '../../forms/work-order-form.ts';
import { statusAfter, type Closing } from './closing/rules.ts';
import type { Signature } from './signature/add-signature-page.ts';
import { isAbout, type WorkOrder } from '../work-order.ts';

type Write = records.Write<WorkOrder>;

/** The order's targets, with those that this step meets. */
function withMet(
  order: WorkOrder,
  step: 'acknowledge' | 'arrive',
): WorkOrder['targetThresholdArray'] {
  return order.targetThresholdArray.map((target) =>
    isAbout(target, step) ? { ...target, hasBeenMet: true } : target,
  );
}

export const acknowledge = ({ mustArrive }: Session): Write => ({
  parameters: { fsbmt: 'acknowledgeTask', md: 'e' },
  touches: 'acknowledgement',
  dependsOn: [ASSIGNMENT],
  onConflict: 'drop',
  change: (order, at) => ({
    ...order,
    hasAcknowledged: true,
    acknowledged: dateToQor(at),
    arrivalRequired: order.arrivalRequired || mustArrive,
    targetThresholdArray: withMet(order, 'acknowledge'),
  }),
  pending: STRINGS.ACK2_PENDING,
});

export const arrive = (): Write => ({
  parameters: { md: 'e', fsbmt: 'submitArrival' },
  touches: 'arrival',
  dependsOn: [ASSIGNMENT],
  onConflict: 'drop',
  change: (order, at) => ({
    ...order,
    hasArrived: true,
    arrived: dateToQor(at),
    targetThresholdArray: withMet(order, 'arrive'),
  }),
  pending: STRINGS.ARR_PENDING,
});

export const addComment = ({ comment, isInternal }: Comment): Write => ({
  parameters: { fsbmt: 'submitComment', comment, commentPMO: isInternal },
  touches: addition('comment'),
  pending: `Comment "${comment.trim()}" pending`,
});

export const putOnHold = ({ comment, isInternal }: Comment, isCritical: boolean): Write => ({
  parameters: {
    fsbmt: 'submitStartHold',
    comment,
    commentPMO: isInternal,
  },
  touches: ['hold', 'critical'],
  dependsOn: [ASSIGNMENT],
  change: (order) => ({ ...order, alert: isCritical, isHeld: true, status: 'Open/On-Hold' }),
  pending: STRINGS.PUT_TASK_ON_HOLD,
});

/** If `isCritical` is absent, it stays as it is. */
export const resolveHold = (
  { comment, isInternal }: Comment = { comment: '', isInternal: false },
  isCritical?: boolean,
): Write => ({
  parameters: {
    fsbmt: 'submitEndHold',
    comment,
    commentPMO: isInternal,
    ...(isCritical !== undefined && { prm_alert: isCritical || '' }),
  },
  touches: isCritical === undefined ? 'hold' : ['hold', 'critical'],
  dependsOn: [ASSIGNMENT, 'hold'],
  change: (order) => ({
    ...order,
    alert: isCritical ?? order.alert,
    isHeld: false,
    status: 'Open',
  }),
  pending: STRINGS.RESOLVED_HOLD_PENDNIG,
});

/** A new assignee has to acknowledge the order again. Users who take it themselves do so by that. */
export function reassign(assignment: Assignment, session: Session): Write[] {
  const { assignee } = assignment;
  const isMine = assignee.id === session.lprty;
  const assign: Write = {
    parameters: { ...assignmentParameters(assignment), prm_include_orig: true },
    touches: ASSIGNMENT,
    change: (before) => ({
      ...before,
      assignToSelected: assignee.id,
      assignedTo: assignee.name,
      ...(!isMine && { hasAcknowledged: false, acknowledged: '' }),
    }),
    pending: STRINGS.TASK_REASSIGNED + assignee.name + STRINGS.PENDING,
  };
  return isMine && session.mustAcknowledge
    ? [assign, { ...acknowledge(session), pending: STRINGS.ACK_PENDING }]
    : [assign];
}

export const setFlag = (flag: Named, isCritical: boolean): Write => ({
  parameters: {
    fsbmt: 'submitChangeStatus',
    md: 'e',
  },
  touches: ['flag', 'critical'],
  change: (order) => ({ ...order, flagSelected: flag.id, alert: isCritical }),
  pending: STRINGS.SET_FLAG_TO + flag.name + STRINGS.PENDING,
});

/** The picture is part of the write itself, so it doesn't depend on the stored order. */
export const addSignature = (
  { png, firstName, lastName, formValues }: Signature,
  { serviceRequestId: id }: WorkOrder,
): Write => {
  const notes = `Signed by ${firstName} ${lastName}`;
  const filename = `${isPlaceholder(id) ? '' : id}${Date.now()}.png`;
  return {
    parameters: {
      md: 'e',
      submitAttach: 'true',
      fsbmt: 'AddDocument',
      dotyp: 'SERVICE_REQUEST',
      phototyp: 'T',
      qorBT: 'I',
      dfiletype: 'b64',
      doid: drawId(id),
      usrcmt: notes,
      dtitle: 'Signature taken on mobile',
      b64name: filename,
      isSignature: '1',
      signatureNameFirst: firstName,
      signatureNameLast: lastName,
    },
    touches: addition('signature'),
    formValues,
    enclosed: { signature: png },
    change: (order, at) => ({
      ...order,
      documents: [
        {
          uniqueDocumentId: '',
          notes,
          filename,
          isPhoto: false,
          isSignature: true,
          datapair: ['image/png;base64', png],
          link: '',
          smallPhoto: '',
          thumbPhoto: '',
          createdBy: getPMO().username,
          dateAdded: dateToQor(at),
        },
        ...order.documents,
      ],
    }),
    pending: STRINGS.SIGNATURE_PENDING,
  };
};

/** The position that the user has stamped. */
export const stampPosition = ({ latitude, longitude }: Coordinates): Write => {
  const stamp = { explLatitude: String(latitude), explLongetude: String(longitude) };
  return {
    parameters: { fsbmt: 'submitAddExplGeolocation', ...stamp },
    touches: 'stamp',
    change: (order) => ({ ...order, ...stamp }),
    pending: `${STRINGS.GEO_STAMP_ADDED}[${latitude},${longitude}]`,
  };
};

/** The position where a photo was taken. */
export const takePosition = ({ latitude, longitude }: Coordinates): Write => {
  const place = { implLatitude: String(latitude), implLongetude: String(longitude) };
  return {
    parameters: { fsbmt: 'submitAddImplGeolocation', ...place },
    touches: 'position',
    change: (order) => ({ ...order, ...place }),
  };
};

export const clearPosition = (): Write => ({
  parameters: { fsbmt: 'deleteExplGeolocation' },
  touches: ['stamp', 'position'],
  change: (order) => ({
    ...order,
    explLatitude: '',
    explLongetude: '',
    implLatitude: '',
    implLongetude: '',
  }),
  pending: STRINGS.GEO_STAMP_CLEARED,
});

/** Another type of issue has other questions: the former ones are removed, with their answers. */
export const saveDetails = (details: string, issueType?: Named): Write => ({
  parameters: {
    fsbmt: 'submitSaveDetails',
    ...(issueType && { id_issue: issueType.id }),
  },
  touches: issueType ? ['details', 'type'] : 'details',
  change: (order) => ({
    ...order,
    details,
    ...(issueType && {
      categoryIssueId: issueType.id,
      categoryIssue: issueType.name,
      formData: NO_FORM,
      questions: [],
    }),
  }),
  pending: STRINGS.DETAILS_CHANGES_PENDING,
});

export const answerForm = ({ formData }: WorkOrder, answers: Answers): Write => ({
  parameters: { fsbmt: 'submitForm' },
  touches: 'form',
  formValues: sayAnswers(fieldsOf(formData), answers),
  change: (order) => ({ ...order, formData: formWithAnswers(formData, answers) }),
  pending: STRINGS.FORM_DATA_PENDING,
});

export const answerQuestions = ({ questions }: WorkOrder, answers: Answers): Write => ({
  parameters: { fsbmt: 'submitUpdateForm' },
  touches: 'questions',
  formValues: sayAnswers(questionsOf(questions), answers),
  change: (order) => ({ ...order, questions: questionsWithAnswers(questions, answers) }),
  pending: STRINGS.FORM_DATA_PENDING,
});

/** Adds the questions of its type of issue to the work order, with their answers. */
export const putQuestions = (template: Template, typeId: string, answers: Answers): Write => {
  const { parameters, questions } = attach(template, typeId, answers, 'WOF');
  return {
    parameters: { ...parameters, fsbmt: 'submitUpdateForm' },
    touches: 'questions',
    dependsOn: ['type'],
    formValues: sayAnswers(questionsOf(template.questions), answers),
    change: (order) => ({ ...order, questions }),
  };
};

export const saveCosts = (costs: Costs): Write => ({
  parameters: {
    subTT: 'submitCosts',
    fsbmt: 'submitCosts',
    md: 'e',
    // Also for an order whose costs the phone doesn't have.
    ...costParameters(costs),
  },
  touches: 'costs',
  change: changeCosts((booked) => ({ ...booked, ...costs })),
  pending: STRINGS.SAVED_JOB_COST_DET_PENDING,
});

export const addCoding = (coding: Coding): Write => ({
  parameters: {
    fsbmt: 'submitAddCoding',
    md: 'mc',
    newSubmit: '1',
    jobcostCoding_amount_0: coding.amount,
    jobcostCoding_propertyid_0: coding.propertyId,
    jobcostCoding_acctnum_0: coding.accountNum,
    jobcostCoding_jobnum_0: coding.jobNumber,
    jobcostCoding_costcode_0: coding.costCode,
  },
  touches: addition('coding'),
  formValues: sayCoding(coding),
  change: changeCosts((booked) => ({ ...booked, codings: [...booked.codings, coding] })),
  pending: STRINGS.ADDED_CODINGS_PENDING,
});

export const removeCoding = ({ id, ...coding }: Coding): Write => ({
  parameters: { fsbmt: 'submitDeleteCodings', djcc: id },
  touches: `coding ${id}`,
  formValues: sayCoding(coding),
  change: changeCosts((booked) => ({
    ...booked,
    codings: booked.codings.filter((one) => one.id !== id),
  })),
  pending: STRINGS.DEL_CODINGS_PENDING,
});

function changeCosts(change: (booked: JobCost) => JobCost): NonNullable<Write['change']> {
  return (order) =>
    order.jobCostData ? { ...order, jobCostData: change(order.jobCostData) } : order;
}

/** If others have closed the order meanwhile, the summary becomes a comment. */
export const closeWork = (
  closing: Closing,
  { text, isBillable, formValues }: Pick<WorkSummary, 'text' | 'isBillable' | 'formValues'>,
  isInternal: boolean,
): Write => {
  const status = statusAfter(closing);
  const workSummary = text.trim();
  return {
    parameters: {
      fsbmt: closing,
      md: 'e',
      qorsrstatus: status,
      form_pending: true,
      is_billable_note: isBillable ? 1 : 0,
      workSummary,
    },
    touches: CLOSE,
    formValues,
    // The type decides which of the others are required.
    dependsOn: ['photo', 'signature', 'form', 'questions', 'labor', 'material', 'type'],
    onConflict: workSummary ? addComment({ comment: workSummary, isInternal }).parameters : 'drop',
    change: (order) => ({ ...order, status, workSummary }),
  };
};

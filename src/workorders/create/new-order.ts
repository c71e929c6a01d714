/** Turns a checked form into a new work order: the record, its writes, and the store operations with them. */
import { addition } from '../../core/queue/touched-parts.ts';
import { attach } from '../../forms/templates.ts';
import type { Answers } from '../../forms/question.ts';
import { dateToQor } from '../../core/text/dates.ts';
import type { Session } from '../../core/session/session.ts';
import type { Upload } from '../../photos/upload.ts';
import { addMyTasksItem } from '../../records/stored-tasks.ts';
import type { New } from '../../records/new-record.ts';
import type { WorkOrderSeed } from '../../records/new-work-order.ts';
import type { Reference } from '../../records/reference.ts';
import type { Alongside, Write } from '../../records/save.ts';
import { acknowledge, answerForm } from '../editor/changes.ts';
import { decodeWorkOrder, toTask, type WorkOrder } from '../work-order.ts';
import { costParameters, parsedCosts } from './costs.ts';
import type { Entered } from './entered.ts';
import type { Form } from './form.ts';
import { floorAndSuite } from './places.ts';

/** A form without faults. */
interface Filled {
  readonly form: Form;
  readonly entered: Entered & { readonly placeholder: string };
  /** The answers to the organization's questions, and those in the type's own form. */
  readonly answers: Answers;
  readonly formAnswers: Answers;
}

export async function newOrderOf(
  filled: Filled,
  session: Session,
  upload: (order: WorkOrder) => Promise<Upload<WorkOrder>>,
  alongside: Alongside,
): Promise<New<WorkOrder>> {
  const { form, answers, formAnswers } = filled;
  const { seed } = filled.entered;
  const { template, issueType } = form;
  const attached = template && attach(template, issueType!.id, answers, 'WOF');
  const record = provisionalRecord(filled, session, attached?.questions ?? []);
  const isMine = form.assignee.id === session.lprty;
  const typeForm = answerForm(record, formAnswers);
  const answer = answerReference(seed);

  const photos = await upload(record);
  const writes: Write<WorkOrder>[] = [
    ...(isMine && session.mustAcknowledge ? [acknowledge(session)] : []),
    ...photos.writes,
    ...(form.typeForm.questions.length > 0
      ? [
          {
            ...typeForm,
            parameters: { ...typeForm.parameters, ...kindOfAnswer(seed) },
            references: answer ? [answer] : [],
          },
        ]
      : []),
  ];
  const creation = {
    parameters: {
      ...parametersOf(filled, session),
      ...positionsOf(record),
      ...attached?.parameters,
    },
    touches: addition('record'),
    references: answer ? [answer] : [],
  };
  return {
    record,
    writes: [creation, ...writes],
    alongside: async (created, at) => [
      ...photos.alongside,
      ...(isMine ? [addMyTasksItem(toTask(created))] : []),
      ...(await alongside(created, at)),
    ],
  };
}

/** Refers to the answer that the order was created from; the server may not have it yet. */
function answerReference({ answer }: Partial<WorkOrderSeed>): Reference | undefined {
  return answer && { name: 'srrobjid', objectType: 'ANSWER', id: answer.id.replace(/^q_/, '') };
}

const kindOfAnswer = ({ answer }: Partial<WorkOrderSeed>) =>
  answer ? { srrobjtype: answer.type } : {};

function parametersOf({ form, entered }: Filled, session: Session) {
  const { tenant, reporter, assignee, suite } = form;
  return {
    newSubmit: '1',
    subTT: 'NewWO',
    md: 'newWO',
    fsbmt: 'submitNew' as const,
    tnt: session.vendorEmployee ? '' : (tenant?.id ?? session.pmoId),
    tpr: reporter.id,
    id_issue: form.issueType!.id,
    qormlf: form.floor,
    srsite: suite?.id ?? 0,
    qormlt: form.location,
    prm_assign_to: assignee.id === '0' ? '' : assignee.id,
    prm_details: form.details,
    photo_pending: entered.photos.length > 0 ? '1' : '',
    kpinf: form.isInformed || '',
    templateJSON: '',
    ...(form.isProactive && { prpt: 1 }),
    ...(form.jobCost && costParameters(form.jobCost)),
    ...kindOfAnswer(entered.seed),
  };
}

/** The positions that are known. */
function positionsOf({ explLatitude, explLongetude, implLatitude, implLongetude }: WorkOrder) {
  return {
    ...(explLatitude && { explLongetude, explLatitude }),
    ...(implLatitude && { implLatitude, implLongetude }),
  };
}

/** The record as the device has it until the server sends its own. */
function provisionalRecord(
  { form, entered }: Filled,
  session: Session,
  questions: WorkOrder['questions'],
): WorkOrder {
  const { building, issueType, reporter, assignee, suite } = form;
  const { placeholder, seed } = entered;
  const [floor, suiteName] = (suite && floorAndSuite(suite.name)) ?? [form.floor, ''];
  const stamped = entered.position;
  const fromPhoto = entered.photos.find(({ position }) => position)?.position;
  return decodeWorkOrder({
    isOfflineOnly: true,
    serviceRequestId: placeholder,
    externalMapping: placeholder,
    fcode: 0,
    categoryIssue: issueType!.name,
    categoryIssueId: issueType!.id,
    buildingName: building!.buildingName,
    buildingId: building!.buildingId,
    status: 'New',
    contact: reporter.name,
    contactId: reporter.id,
    contactType: reporter.type,
    contactOrg: reporter.organization,
    tenantId: form.tenant?.id ?? session.pmoId,
    isContactMessageable: true,
    floor,
    suite: suiteName,
    location: form.location,
    details: form.details,
    assignedTo: assignee.id === '0' ? '' : assignee.name,
    assignToSelected: assignee.id,
    acknowledgeRequired: session.mustAcknowledge,
    arrivalRequired: session.mustArrive,
    dateCreated: dateToQor(new Date()),
    isResourceRequest: false,
    documents: seed.documents ?? [],
    explLatitude: stamped?.latitude,
    explLongetude: stamped?.longitude,
    implLatitude: fromPhoto?.latitude,
    implLongetude: fromPhoto?.longitude,
    formData: form.formContent,
    ...(form.jobCost && { jobCostData: parsedCosts(form.jobCost) }),
    questions,
  });
}

/** Changes to an inspection, above all its answers, and the creation of new ones. */
import { nextCode } from '../../data/data.ts';
import {
  answerId,
  makeInspection,
  type Inspection,
  type InspectionQuestion,
  type QuestionKeys,
} from '../../data/inspections/inspections.ts';
import type { WorkOrder } from '../../data/records.ts';
import { findTenant } from '../../data/rules.ts';
import { addDocument } from '../documents.ts';
import { takeAnswers } from './inspection-questions.ts';
import { findInspection } from './inspections.ts';
import { mappingsIn, refuse, type Asked } from '../route.ts';
import { change, changeReply, findAssignee, TASK_ACTIONS, type Action } from '../task-changes.ts';

const DAY = 24 * 60 * 60 * 1000;

const ACTIONS = new Map(
  Object.entries<Action<Inspection>>({
    ...TASK_ACTIONS,
    submitAnswers(inspection, asked) {
      answer(inspection, asked);
      return 'Updated answers';
    },
    submitAnswersComplete(inspection, asked) {
      answer(inspection, asked);
      inspection.status = 'Completed';
      inspection.completedAt = asked.at;
      return 'Inspection completed';
    },
    AddDocument(inspection, asked) {
      const question = questionNamed('doid', inspection, asked);
      if (!question) return TASK_ACTIONS.AddDocument(inspection, asked);
      if (!addDocument(question, asked)) return undefined;
      touch(inspection, [question], asked);
      return 'Photo added to an answer';
    },
  }),
);

export function changeInspection(asked: Asked): object {
  return change(findInspection(asked), ACTIONS, asked);
}

const questionsOf = ({ header, sections }: Inspection) => [
  ...header,
  ...sections.flatMap(({ questions }) => questions),
];

function answer(inspection: Inspection, asked: Asked): void {
  touch(inspection, takeAnswers(questionsOf(inspection), asked.parameters), asked);
}

/** Gives the sections of these questions new change codes, so that phones read them again. */
function touch({ sections }: Inspection, changed: Inspection['header'], { data }: Asked): void {
  for (const section of sections) {
    if (section.questions.some((one) => changed.includes(one))) section.code = nextCode(data);
  }
}

/** Finds the question whose answer this parameter names, by the answer's id or the phone's key for it. */
function questionNamed(name: string, inspection: Inspection, { parameters }: Asked) {
  const key = mappingsIn(parameters).find((one) => one.name === name)?.externalMapping;
  const id = Number(parameters.get(name));
  return questionsOf(inspection).find((one) =>
    key ? one.keys?.answer === key : answerId(one) === id,
  );
}

/** Links a new work order to the answer that it was created from, if there is one. */
export function linkToAnswer(order: WorkOrder, asked: Asked): void {
  questionBehind(asked)?.workOrders.push(order);
}

/** Finds the question from whose answer a record is created, and has phones read it again with the link. */
export function questionBehind(asked: Asked): InspectionQuestion | undefined {
  if (asked.parameters.get('srrobjtype') !== 'Q') return undefined;
  for (const inspection of asked.data.inspections.values()) {
    const question = questionNamed('srrobjid', inspection, asked);
    if (!question) continue;
    touch(inspection, [question], asked);
    inspection.code = nextCode(asked.data);
    return question;
  }
  return undefined;
}

/** Creates an inspection: once for each placeholder, however often a phone sends it. */
export function createInspection(asked: Asked): object {
  const { data, user, parameters, at } = asked;
  const placeholder = parameters.get('sr_externalMapping') ?? '';
  const made = [...data.inspections.values()].find((one) => one.externalMapping === placeholder);
  if (made) return changeReply(made);

  const building = data.buildings.get(Number(parameters.get('id_site')));
  const assignee = findAssignee(data, parameters.get('prm_assign_to'));
  const name = parameters.get('inspectionName');
  const copy = JSON.parse(parameters.get('templateJSON') ?? '{}') as TemplateCopy;
  const template = data.inspectionTemplates.find(({ id }) => id === Number(copy.templateId));
  if (!building || !assignee || !name || !template) {
    return refuse('A template, a name, a building and an assignee are needed.');
  }
  const keys = [...copy.headerQuestions, ...copy.bodyQuestions].map(keysIn);
  const inspection = makeInspection(
    template,
    {
      id: ++data.lastId,
      externalMapping: placeholder,
      code: nextCode(data),
      name,
      building,
      tenant: findTenant(data.buildings, Number(parameters.get('tenantId'))),
      assignee,
      by: user.party,
      dueAt: at + DAY,
      createdAt: at,
    },
    // The phone doesn't know the sections of a dynamic inspection yet, so it has no keys for them.
    (place) => (template.isDynamic ? undefined : keys[place]),
  );
  data.inspections.set(inspection.id, inspection);
  return changeReply(inspection);
}

interface TemplateCopy {
  readonly templateId: number | string;
  readonly headerQuestions: readonly CopiedQuestion[];
  readonly bodyQuestions: readonly CopiedQuestion[];
}

interface CopiedQuestion {
  readonly externalKey: string;
  readonly externalAnswerIdKey?: string;
  readonly options?: readonly { readonly externalKey: string }[];
  readonly checkboxes?: readonly { readonly externalKey: string }[];
}

function keysIn(question: CopiedQuestion): QuestionKeys {
  const { externalKey, externalAnswerIdKey = '', options = [], checkboxes = [] } = question;
  return {
    question: externalKey,
    answer: externalAnswerIdKey,
    choices: [...options, ...checkboxes].map((choice) => choice.externalKey),
  };
}

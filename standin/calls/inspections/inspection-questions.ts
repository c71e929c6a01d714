/**
 * The questions of inspections as they are sent, and the answers that come back. In an inspection that a
 * phone has created, it answers by its own keys until it has read the ids.
 */
import {
  answerId,
  type InspectionAnswer,
  type InspectionQuestion,
  type InspectionSection,
} from '../../data/inspections/inspections.ts';
import { documentRecord } from '../documents.ts';
import { sentFlag, sentId } from '../wire.ts';

const inputId = ({ id }: InspectionQuestion) => `q_${id}`;
const boxesId = ({ id }: InspectionQuestion) => `mp_${id}`;
const promptId = ({ id }: InspectionQuestion, place: number) => `p_${id}_${place + 1}`;

/** Choices are numbered within each question, so those of different questions can have the same id. */
function choiceId(question: InspectionQuestion, place: number): string {
  if (question.choices![place]!.isNA) return 'na';
  const id = String(place + 1);
  return question.type === 'multipleAnswerCheckbox' ? `${id}|${inputId(question)}` : id;
}

export function questionRecord(
  question: InspectionQuestion,
  section?: Omit<InspectionSection, 'code'>,
): object {
  const { id, type, text, keys, longest, least, most, steps, plannedTask, documents } = question;
  const choices = choiceRecords(question);
  return {
    inputId: inputId(question),
    answerId: sentId(answerId(question)),
    ...(keys && { externalKey: keys.question, externalAnswerIdKey: keys.answer }),
    inputType: type,
    text,
    isRequired: sentFlag(id, question.isRequired ?? false),
    isPhotoRequired: sentFlag(id, question.isPhotoRequired ?? false),
    ...(longest !== undefined && { enforceMaxChars: true, maxChars: longest }),
    ...(least !== undefined && { enforceMinNum: true, minNum: String(least) }),
    ...(most !== undefined && { enforceMaxNum: true, maxNum: String(most) }),
    value: question.answer.text,
    ...(type === 'multipleAnswerCheckbox'
      ? { mpId: boxesId(question), checkboxes: choices }
      : question.choices && { options: choices }),
    ...(steps && { subText: `<ul>${steps.map((step) => `<li>${step}</li>`).join('')}</ul>` }),
    ...(plannedTask && { scheduledIssueId: plannedTask.id }),
    ...(section && {
      sectionId: sentId(section.id),
      section: section.name,
      ...(section.floor && {
        parentSectionId: section.floor.id,
        parentSection: section.floor.name,
      }),
      ...(section.suite && { suiteId: section.suite.id }),
      sectionComplete: isComplete(section),
    }),
    ...(documents.length > 0 && { documents: documents.map(documentRecord) }),
    ...(question.workOrders.length > 0 && { assocWorkOrders: linkedOrders([question]) }),
    ...(question.tasks.length > 0 && {
      assocPMs: question.tasks.map((task) => ({
        serviceRequestId: task.id,
        status: task.status,
        assignedTo: task.assignee?.name,
      })),
    }),
  };
}

function choiceRecords(question: InspectionQuestion): object[] {
  const { choices = [], answer, keys } = question;
  return choices.map(({ title, prompt, needsPhoto, needsWork, isNA }, place) => ({
    id: choiceId(question, place),
    ...(keys && { externalKey: keys.choices[place] }),
    title,
    selected: answer.chosen.has(place),
    ...(isNA && { allowNA: true }),
    ...(prompt && {
      hasPrompt: true,
      promptText: prompt,
      promptId: promptId(question, place),
      promptValue: answer.prompts.get(place) ?? '',
    }),
    ...(needsPhoto && { promptPhotoRequired: true }),
    ...(needsWork && { promptWoCreate: true }),
  }));
}

/** The work orders that were created from these answers. */
export function linkedOrders(questions: readonly InspectionQuestion[]): object[] {
  return questions
    .flatMap(({ workOrders }) => workOrders)
    .map(({ id, externalMapping, status, assignee, issueType }) => ({
      serviceRequestId: id,
      ...(externalMapping && { externalMapping }),
      status,
      assignedTo: assignee?.name,
      categoryIssue: `${issueType.category} - ${issueType.name}`,
    }));
}

/** Whether a question has its answer, and the photos that this asks for. */
export const isDone = (question: InspectionQuestion) =>
  isAnswered(question) && (!needsPhoto(question) || question.documents.length > 0);

function isAnswered({ type, answer, documents }: InspectionQuestion): boolean {
  return type === 'photoResponse'
    ? documents.length > 0
    : answer.text !== '' || answer.chosen.size > 0;
}

export function isComplete({ questions }: Pick<InspectionSection, 'questions'>): boolean {
  return questions.every(
    (question) =>
      (!question.isRequired || isAnswered(question)) &&
      (!needsPhoto(question) || question.documents.length > 0),
  );
}

function needsPhoto({ isPhotoRequired, choices = [], answer }: InspectionQuestion): boolean {
  return (
    isPhotoRequired === true ||
    choices.some((choice, place) => choice.needsPhoto && answer.chosen.has(place))
  );
}

interface Entry {
  readonly questionType: string;
  readonly externalMapping: string;
  readonly externalAnswer: readonly string[];
}

/** Stores the answers that were sent, and returns their questions. */
export function takeAnswers(
  questions: readonly InspectionQuestion[],
  parameters: URLSearchParams,
): InspectionQuestion[] {
  const entries = JSON.parse(parameters.get('answerJSON') ?? '[]') as readonly Entry[];
  return questions.filter((question) => {
    const answer = answerIn(question, parameters) ?? answerAmong(question, entries);
    if (answer) question.answer = answer;
    return answer !== undefined;
  });
}

function answerIn(
  question: InspectionQuestion,
  parameters: URLSearchParams,
): InspectionAnswer | undefined {
  const sent = parameters.getAll(inputId(question));
  const prompts = placesOf(question).flatMap((place) => {
    const prompt = parameters.get(promptId(question, place));
    return prompt === null ? [] : [[place, prompt] as const];
  });
  if (sent.length === 0 && prompts.length === 0) return undefined;
  return {
    text: question.choices ? '' : (sent[0] ?? ''),
    chosen: new Set(placesOf(question).filter((place) => sent.includes(choiceId(question, place)))),
    prompts: new Map(prompts),
  };
}

function answerAmong(
  question: InspectionQuestion,
  entries: readonly Entry[],
): InspectionAnswer | undefined {
  const { keys, choices } = question;
  const entry = entries.find(({ externalMapping: key }) => key === keys?.question);
  if (!keys || !entry) return undefined;
  const sent = entry.externalAnswer;
  const isChosen = (place: number) =>
    sent.includes(choices![place]!.isNA ? 'na' : keys.choices[place]!);
  const promptOf = (place: number) =>
    entries.find(
      ({ questionType, externalMapping: key }) =>
        questionType === 'promptQuestion' && key === keys.choices[place],
    );
  return {
    text: choices ? '' : (sent[0] ?? ''),
    chosen: new Set(placesOf(question).filter(isChosen)),
    prompts: new Map(
      placesOf(question).flatMap((place) => {
        const [prompt] = promptOf(place)?.externalAnswer ?? [];
        return prompt === undefined ? [] : [[place, prompt] as const];
      }),
    ),
  };
}

const placesOf = ({ choices = [] }: InspectionQuestion) => choices.map((_, place) => place);

/**
 * Answers about a work order: to its own form, and to the questions of its issue type. A phone can add these
 * questions to the order by sending their template. They get ids here, and can also be answered by the
 * phone's keys.
 */
import type { Question, WorkOrder } from '../data/records.ts';

export function fillForm(order: WorkOrder, parameters: URLSearchParams): void {
  if (!order.form) return;
  const questions = order.form.questions.map((field) => {
    const answer = field.fieldName && parameters.get(field.fieldName);
    return typeof answer === 'string' ? { ...field, savedValue: answer } : field;
  });
  order.form = { ...order.form, questions };
}

export function takeAnswers(
  order: Pick<WorkOrder, 'id' | 'questions'>,
  parameters: URLSearchParams,
): void {
  const sent = parameters.get('templateJSON');
  if (sent) {
    const { questions } = JSON.parse(sent) as { questions: Question[] };
    order.questions = questions.map((question) => answered(question, parameters)).map(giveIds);
    return;
  }
  const entries = JSON.parse(parameters.get('answerJSON') ?? '[]') as Entry[];
  order.questions = order.questions.map((question) => {
    const entry = entries.find(({ externalMapping }) => externalMapping === question.externalKey);
    return entry ? withAnswer(question, entry.externalAnswer) : answered(question, parameters);
  });

  function giveIds(question: Question, place: number): Question {
    const inputId = `a_${order.id}_${place}`;
    const give = (option: Question['options'][number], index: number) => ({
      ...option,
      id: `${order.id}${place}${index}|${option.title}`,
    });
    const { options, checkboxes } = question;
    return {
      ...question,
      inputId,
      mpId: `m${inputId}`,
      options: options.map(give),
      checkboxes: checkboxes.map(give),
    };
  }
}

interface Entry {
  readonly externalMapping: string;
  readonly externalAnswer: readonly string[];
}

/** Ids are separated by commas, so a comma within an id is escaped. */
function answered(question: Question, parameters: URLSearchParams): Question {
  const answer = parameters.get(question.inputId);
  if (answer === null) return question;
  const isText = question.options.length + question.checkboxes.length === 0;
  const ids = answer.split(',').map((id) => id.replaceAll('%2C', ','));
  return withAnswer(question, isText ? [answer] : ids);
}

function withAnswer(question: Question, answer: readonly string[]): Question {
  const select = (option: Question['options'][number]) => ({
    ...option,
    selected: answer.includes(option.id) || answer.includes(option.externalKey),
  });
  return {
    ...question,
    value: answer[0] ?? '',
    options: question.options.map(select),
    checkboxes: question.checkboxes.map(select),
  };
}

/**
 * Creates work from an answer: a work order with question, answer and place filled in, or a task if the
 * inspection is about machines.
 */
import type { Building } from '../../buildings/building.ts';
import { getTenants } from '../../buildings/tenants.ts';
import { mayCreateWorkOrders } from '../../core/session/session.ts';
import { withoutMarkup } from '../../core/text/markup.ts';
import { nameOf, nameOfOption } from '../../forms/custom-questions.ts';
import { answerTo, type Answers } from '../../forms/question.ts';
import { createWorkOrder, type WorkOrderSeed } from '../../records/new-work-order.ts';
import { isPlaceholder, lastingId } from '../../records/reference.ts';
import { moduleLink } from '../../records/module-links.ts';
import type { Inspection } from '../inspection.ts';
import { choicesOf, isScan, promptOf, type Asked } from './asked.ts';
import { keepOrder, keepTask } from './linked.ts';

interface Cause {
  readonly inspection: Inspection;
  readonly building: Building | undefined;
  readonly asked: Asked;
  readonly entered: Answers;
  /** Whether the user has pressed the question's button; otherwise the chosen answer asks for work. */
  readonly isByButton: boolean;
}

/** The label of the button that creates work; undefined if the user may not create any. */
export function offeredWork({ isEquipmentInspection }: Inspection): string | undefined {
  if (isEquipmentInspection) return moduleLink('newTask') && 'Create Unscheduled Task';
  return mayCreateWorkOrders() ? 'Create Work Order' : undefined;
}

export async function createWork(cause: Cause): Promise<void> {
  if (!offeredWork(cause.inspection)) return;
  if (cause.inspection.isEquipmentInspection) await createTask(cause);
  else
    await createWorkOrder(await seedOf(cause), keepOrder(cause.inspection, cause.asked.question));
}

async function createTask({ inspection, asked: { question }, isByButton }: Cause): Promise<void> {
  const { serviceRequestId: id } = inspection;
  const lines = [
    `Created for Inspection # ${id}`,
    `Question: ${withoutMarkup(question.text)}`,
    `Steps: ${withoutMarkup(question.subText)}`,
    ...(isByButton ? [] : ['Response: Fail']),
  ];
  const seed = {
    opener: inspection,
    answerId: question.answerId,
    scheduledIssueId: question.scheduledIssueId,
    name: 'Inspection Failure Response',
    notes: lines.join('\n'),
  };
  await moduleLink('newTask')!(seed, keepTask(inspection, question));
}

async function seedOf(cause: Cause): Promise<WorkOrderSeed> {
  const { inspection, asked, isByButton } = cause;
  const { question, photos = [] } = asked;
  return {
    opener: { module: 'inspections', id: `${lastingId(inspection)} ${nameOf(question)}` },
    buildingId: inspection.buildingId,
    isForMe: isByButton,
    answer: { id: question.answerId, type: 'Q' },
    documents: photos,
    details: detailsOf(cause),
    ...(inspection.isDynamicInspection && (await placeOf(cause))),
  };
}

/** The suite that the question is about, named with its floor. */
async function placeOf(cause: Cause): Promise<Pick<WorkOrderSeed, 'suite' | 'location'>> {
  const { inspection, building, asked } = cause;
  const { suiteId, section, parentSection } = asked.question;
  if (!parentSection) return {};
  const tenants = (await getTenants(inspection.buildingId)) ?? [];
  const suites = [
    ...(building?.defaultSuites ?? []),
    ...tenants.flatMap((tenant) => tenant.suites),
  ];
  const { inOfficeLocations = [{ id: '0', name: 'N/A' }] } =
    suites.find(({ id }) => id === suiteId) ?? {};
  const location = scannedLocation(cause) ?? inOfficeLocations[0]?.name;
  return {
    suite: { id: suiteId, name: `${parentSection},${section}`, inOfficeLocations },
    ...(location && { location }),
  };
}

/** The place within the suite, if a code was scanned that names one. */
function scannedLocation({ asked, entered }: Cause): string | undefined {
  return isScan(asked.question) ? answerTo(asked.shown, entered)[3] : undefined;
}

function detailsOf(cause: Cause): string {
  const { inspection, asked } = cause;
  const { text, parentSection, section } = asked.question;
  const { serviceRequestId: id, isDynamicInspection } = inspection;
  const [floor, suite] = isDynamicInspection && parentSection ? [parentSection, section] : [];
  const known = [
    ['Question', withoutMarkup(text)],
    ['Floor', floor],
    ['Suite', suite],
    ['Location', isDynamicInspection && scannedLocation(cause)],
    ['Response(s)', responseOf(cause)],
  ] as const;
  const lines = [
    isPlaceholder(id) ? 'Created for Inspection' : `Created for Inspection ${id}`,
    ...known.filter(([, value]) => value).map(([name, value]) => `${name}: ${value}`),
  ];
  // The user continues on a line of their own.
  return lines.map((line) => `${line}\n`).join('');
}

/** The answer in words, with what was typed to its choices. */
function responseOf({ asked: { question, shown }, entered }: Cause): string {
  const answer = answerTo(shown, entered);
  if (question.inputType === 'numericResponse') return '';
  if (shown.choices.length === 0) return answer.join(', ');
  const chosen = choicesOf(question).filter((choice) => answer.includes(nameOfOption(choice)));
  const typed = chosen.flatMap((choice) => {
    const [text = choice.promptValue] = entered[promptOf(choice)] ?? [];
    return choice.hasPrompt && text ? [`${withoutMarkup(choice.promptText)}: ${text}`] : [];
  });
  const titles = chosen.map(({ title }) => withoutMarkup(title)).join(', ');
  return [titles, ...(typed.length > 0 ? ['Optional Response(s):', ...typed] : [])].join('\n');
}

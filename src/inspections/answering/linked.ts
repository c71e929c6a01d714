/** The links that an inspection keeps to what came of its answers, until the server has its own. */
import { STRINGS } from '../../core/strings/strings.ts';
import type { Steps } from '../../core/store/store.ts';
import type { Fields } from '../../core/text/decode.ts';
import { nameOf } from '../../forms/custom-questions.ts';
import { pendingEntry, type HistoryEntry } from '../../records/history.ts';
import type { WorkOrderSeed } from '../../records/new-work-order.ts';
import { lastingId } from '../../records/reference.ts';
import type { Inspection } from '../inspection.ts';
import { decodeLinked, type InspectionQuestion } from '../question.ts';
import { inspections } from '../repository.ts';

/** Names an answer as the opener of a work order: each has a draft of its own. */
export const openerOf = (inspection: Inspection, question: InspectionQuestion) =>
  ({ module: 'inspections', id: `${lastingId(inspection)} ${nameOf(question)}` }) as const;

export async function keepOrder(
  created: Fields,
  { opener }: WorkOrderSeed,
  at: Date,
): Promise<Steps> {
  const [id = '', question = ''] = opener!.id.split(' ');
  const inspection = await inspections.read(id);
  if (!inspection) return [];
  const order = decodeLinked(created);
  return link(inspection, pendingEntry(STRINGS.NEW_WO_CRT_PENDING, at), (stored) =>
    stored.isDynamicInspection
      ? { ...stored, assocWorkOrders: [...stored.assocWorkOrders, order] }
      : atQuestion(stored, question, (one) => ({
          ...one,
          assocWorkOrders: [...one.assocWorkOrders, order],
        })),
  );
}

export function keepTask(
  inspection: Inspection,
  question: InspectionQuestion,
  created: Fields,
  at: Date,
): Promise<Steps> {
  const task = decodeLinked(created);
  return link(inspection, pendingEntry(STRINGS.NEW_USCH_TASK_PENDING, at), (stored) =>
    atQuestion(stored, nameOf(question), (one) => ({ ...one, assocPMs: [...one.assocPMs, task] })),
  );
}

function link(
  inspection: Inspection,
  line: HistoryEntry,
  change: (stored: Inspection) => Inspection,
): Promise<Steps> {
  return inspections.change(inspection, (stored) => ({
    ...change(stored),
    history: [line, ...stored.history],
  }));
}

function atQuestion(
  inspection: Inspection,
  name: string,
  change: (question: InspectionQuestion) => InspectionQuestion,
): Inspection {
  const look = (one: InspectionQuestion) => (nameOf(one) === name ? change(one) : one);
  return {
    ...inspection,
    headerQuestions: inspection.headerQuestions.map(look),
    bodyQuestions: inspection.bodyQuestions.map(look),
  };
}

/**
 * Links an inspection to the work order or task that was just created from an answer, until the server's copy
 * has that link.
 */
import { STRINGS } from '../../core/strings/strings.ts';
import type { StoreOps } from '../../core/store/store.ts';
import { nameOf } from '../../forms/custom-questions.ts';
import { pendingEntry, type HistoryEntry } from '../../records/history.ts';
import { lastingId } from '../../records/reference.ts';
import type { Alongside } from '../../records/save.ts';
import type { Inspection } from '../inspection.ts';
import { decodeLinked, type InspectionQuestion } from '../question.ts';
import { inspections } from '../repository.ts';

export const keepOrder =
  (inspection: Inspection, question: InspectionQuestion): Alongside =>
  (created, at) => {
    const order = decodeLinked(created);
    const add = <T extends Pick<Inspection, 'assocWorkOrders'>>(to: T): T => ({
      ...to,
      assocWorkOrders: [...to.assocWorkOrders, order],
    });
    return link(inspection, pendingEntry(STRINGS.NEW_WO_CRT_PENDING, at), (stored) =>
      stored.isDynamicInspection ? add(stored) : atQuestion(stored, question, add),
    );
  };

export const keepTask =
  (inspection: Inspection, question: InspectionQuestion): Alongside =>
  (created, at) => {
    const task = decodeLinked(created);
    return link(inspection, pendingEntry(STRINGS.NEW_USCH_TASK_PENDING, at), (stored) =>
      atQuestion(stored, question, (one) => ({ ...one, assocPMs: [...one.assocPMs, task] })),
    );
  };

async function link(
  shown: Inspection,
  entry: HistoryEntry,
  change: (stored: Inspection) => Inspection,
): Promise<StoreOps> {
  // The inspection may have been removed from the device meanwhile.
  const inspection = await inspections.read(lastingId(shown));
  if (!inspection) return [];
  return inspections.change(inspection, (stored) => ({
    ...change(stored),
    history: [entry, ...stored.history],
  }));
}

function atQuestion(
  inspection: Inspection,
  question: InspectionQuestion,
  change: (question: InspectionQuestion) => InspectionQuestion,
): Inspection {
  const look = (one: InspectionQuestion) => (nameOf(one) === nameOf(question) ? change(one) : one);
  return {
    ...inspection,
    headerQuestions: inspection.headerQuestions.map(look),
    bodyQuestions: inspection.bodyQuestions.map(look),
  };
}

/**
 * Closes a PM task from its summary page. Unsaved steps, readings and hours are stored in the same
 * transaction and sent first. If the user turns back before the end, nothing is saved.
 */
import type { Building } from '../../../buildings/building.ts';
import { getBuildingTag } from '../../../buildings/buildings.ts';
import { getChargedBuilding } from '../../../buildings/charges.ts';
import { getPMO, type Session } from '../../../core/session/session.ts';
import { agrees } from '../../../kit/dialogs.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import type { Billed } from '../../../records/charges/billing-fields.ts';
import { addHours } from '../../../records/labor/hours.ts';
import { mayStillClose } from '../../../records/decisions.ts';
import { hoursLabel, withLaborSentAgain } from '../../../records/labor/labor.ts';
import { withNumber } from '../../../records/reference.ts';
import { askAboutNewAssignee } from '../../../records/summary/new-assignee.ts';
import type { SummaryPage } from '../../../records/summary/work-summary.ts';
import { assigneeOf, isOpen, type PMTask } from '../../pm-task.ts';
import { pmTasks } from '../../repository.ts';
import { addLabor, closingOf, closeWork, saveReadings, saveSteps } from '../changes.ts';
import { withEntries, type Entries } from '../work/entries.ts';
import { confirmOutOfRange } from '../work/meter-readings.ts';
import { changesSteps, withTicks, type Ticks } from '../work/ticks.ts';
import { workDrafts } from './drafts.ts';
import { faultsIn, lacksLabor, type Case } from './rules.ts';

export interface ToClose {
  /** As it is on screen. */
  readonly task: PMTask;
  readonly draftKey: string;
  /** What the building calls it: "Close" or "Complete". */
  readonly verb: string;
  /** The unsaved input on the task's screen. */
  readonly ticks: Ticks;
  readonly entries: Entries;
}

type KnownCase = Case & Billed & { readonly session: Session };

export function summaryPageOf({
  task,
  draftKey,
  verb,
  ticks,
  entries,
}: ToClose): SummaryPage<PMTask, KnownCase> {
  const { serviceRequestId: id, buildingId, tenantId } = task;
  const drafts = workDrafts(draftKey);
  const hasEntries = Object.keys(entries).length > 0;
  const mayCloseFor = askAboutNewAssignee(assigneeOf(task), 'PM task', verb);

  return {
    title: `${verb} Task`,
    kind: pmTasks,
    draftKey,
    drafts,
    saved: task.workSummary,
    source: {
      keys: [pmTasks.key(id), getBuildingTag(buildingId)],
      async read() {
        const [stored, building] = await Promise.all([
          pmTasks.read(id),
          getChargedBuilding(buildingId, tenantId),
        ]);
        // For maintenance no payer is chosen.
        const present = await withLaborSentAgain(pmTasks, stored ?? task);
        return { task: present, building, payers: [], session: getPMO() };
      },
    },
    faultsIn({ task: latest, ...known }, text) {
      return faultsIn(
        { task: { ...latest, steps: withTicks(latest.steps, ticks) }, ...known },
        text,
      );
    },
    labor: {
      fault: STRINGS.ADD_LABOR_BEFORE_CLOSE_PM,
      label: (record) => hoursLabel(record.task.history),
      isLacking: lacksLabor,
    },
    leftToOthers: [STRINGS.OTHERS_COMPLETE_STEPS],
    async mayClose({ task: present, building }) {
      if (isEndedAlready(present, building)) {
        const question = `This PM task is ${present.status.toLowerCase()} already. ${STRINGS.SEND_TO_CLOSED}`;
        return agrees(question, STRINGS.CANCEL_SEND_BUTTONS);
      }
      const stored = await pmTasks.read(id);
      return mayCloseFor(stored && assigneeOf(stored));
    },
    async toClosing({ task: present, building, session }, summary) {
      // If others have closed it since the page opened, theirs stays, and the user's summary becomes a comment.
      const record = { ...present, status: task.status, workSummary: task.workSummary };
      const isTested = hasEntries || session.onCloseRequireReadingsPM;
      if (isTested && !(await confirmOutOfRange(withEntries(record.meterReadings, entries))))
        return undefined;
      const done = isEndedAlready(present, building) ? 'Saved' : closingOf(building).status;
      return {
        record,
        writes: [
          ...(changesSteps(record.steps, ticks) ? [saveSteps(record, ticks)] : []),
          ...(hasEntries ? [saveReadings(record, entries)] : []),
          ...(summary.labor ? [addLabor(summary.labor, building)] : []),
          ...(summary.hours ? [addHours(summary.hours, record.status)] : []),
          closeWork(building, summary),
        ],
        done: `${done}: ${withNumber(record.taskName, record)}`,
      };
    },
  };
}

/** Whether others have ended it, so that it can't be closed any more. */
const isEndedAlready = (task: PMTask, building: Building | undefined) =>
  !isOpen(task) && !mayStillClose(task.status, closingOf(building).status);

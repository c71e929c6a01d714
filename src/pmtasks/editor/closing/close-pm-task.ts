/**
 * Closes a PM task from its summary page. Unsaved steps, readings and hours are stored in the same
 * transaction and sent first. If the user turns back before the end, nothing is saved.
 */
import { getBuildingTag } from '../../../buildings/buildings.ts';
import { getChargedBuilding } from '../../../buildings/charges.ts';
import { getPMO, type Session } from '../../../core/session/session.ts';
import { agrees } from '../../../kit/dialogs.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { discardDraft, removalOf } from '../../../kit/drafts.ts';
import { say } from '../../../kit/news.ts';
import type { Billed } from '../../../records/charges/billing-fields.ts';
import { addHours } from '../../../records/labor/hours.ts';
import { mayStillClose } from '../../../records/decisions.ts';
import { hoursLabel, withLaborSentAgain } from '../../../records/labor/labor.ts';
import { withNumber } from '../../../records/reference.ts';
import { removeMyTasksItem } from '../../../records/stored-tasks.ts';
import { save, type Write } from '../../../records/save.ts';
import { saveHoursOnce } from '../../../records/summary/hours-once.ts';
import {
  confirmWithoutRefused,
  isLaborReplaced,
  type IsReplaced,
} from '../../../records/summary/refused-dependencies.ts';
import { askAboutNewAssignee } from '../../../records/summary/new-assignee.ts';
import { confirmInputLoss } from '../../../records/summary/unsaved-input.ts';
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
}: ToClose): SummaryPage<KnownCase> {
  const { serviceRequestId: id, buildingId, tenantId } = task;
  const drafts = workDrafts(draftKey);
  const { summary } = drafts;
  const others = Object.values(drafts).filter((one) => one !== summary);
  const hasEntries = Object.keys(entries).length > 0;
  const mayCloseFor = askAboutNewAssignee(assigneeOf(task), 'PM task', verb);

  return {
    title: `${verb} Task`,
    draftKey: summary,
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
      draftKey: drafts.hours,
      label: (record) => hoursLabel(record.task.history),
      isLacking: lacksLabor,
    },
    leftToOthers: [STRINGS.OTHERS_COMPLETE_STEPS],
    async close({ task: present, building, session }, summary, removal) {
      const { status } = closingOf(building);
      const isEnded = !isOpen(present) && !mayStillClose(present.status, status);
      if (isEnded) {
        const question = `This PM task is ${present.status.toLowerCase()} already. ${STRINGS.SEND_TO_CLOSED}`;
        if (!(await agrees(question, STRINGS.CANCEL_SEND_BUTTONS))) return false;
      } else {
        const stored = await pmTasks.read(id);
        if (!(await mayCloseFor(stored && assigneeOf(stored)))) return false;
      }
      // If others have closed it since the page opened, theirs stays, and the user's summary becomes a comment.
      const latest = { ...present, status: task.status, workSummary: task.workSummary };
      const givenUp = await confirmInputLoss(draftKey, Object.values(drafts));
      if (!givenUp) return false;
      const isTested = hasEntries || session.onCloseRequireReadingsPM;
      if (isTested && !(await confirmOutOfRange(withEntries(latest.meterReadings, entries))))
        return false;
      const writes: Write<PMTask>[] = [
        ...(changesSteps(latest.steps, ticks) ? [saveSteps(latest, ticks)] : []),
        ...(hasEntries ? [saveReadings(latest, entries)] : []),
        ...(summary.labor ? [addLabor(summary.labor, building)] : []),
        ...(summary.hours ? [addHours(summary.hours, latest.status)] : []),
        closeWork(building, summary),
      ];
      const isReplaced: IsReplaced = (refused) => isLaborReplaced(summary, refused);
      if (!(await confirmWithoutRefused(pmTasks, latest, writes, isReplaced))) return false;
      const isSaved = await saveHoursOnce(drafts.hours, summary, (hoursRemoval) =>
        save(pmTasks, latest, writes, [
          removal,
          ...hoursRemoval,
          ...removalOf(others),
          ...givenUp.removal,
          removeMyTasksItem(latest),
        ]),
      );
      if (!isSaved) return false;
      await Promise.all([...others.map(discardDraft), givenUp.discard()]);
      say(`${isEnded ? 'Saved' : status}: ${withNumber(latest.taskName, latest)}`);
      return true;
    },
  };
}

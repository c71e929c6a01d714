/** The page of a planned task. It can be issued before its time, once. */
import { html, nothing, render } from 'lit-html';
import { hasCallsInstant, onQueue } from '../../core/queue/queue.ts';
import { getIsOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { agrees, nalert } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { formatDtOnly } from '../../core/text/dates.ts';
import { getDOM, tap } from '../../kit/controls/binding.ts';
import type { Visit } from '../../kit/pages.ts';
import { whileUserWaits } from '../../kit/turns.ts';
import { fact } from '../../kit/views/facts.ts';
import { badge } from '../../kit/views/rows.ts';
import { refusedRows } from '../../records/refused-rows.ts';
import { Unsent } from '../../records/unsent.ts';
import { watch } from '../../records/watch.ts';
import { moduleLink, type MachineOfBuilding } from '../../records/module-links.ts';
import { FIRED } from './eq-upcoming-tasks-list-page.ts';
import markup from './fire-task-edit-page.html?raw';
import { fire, ISSUE, plannedFor, type PlannedTask } from './upcoming.ts';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageFireTaskEdit: MachineOfBuilding & { readonly task: PlannedTask };
  }
}

export async function pageFireTaskEditShown({
  args,
  leave,
  signal,
}: Visit<'pageFireTaskEdit'>): Promise<void> {
  const { task: opened, ...equipment } = args;
  const title = getDOM('fireTaskName');
  const [content, actions] = [getDOM('fireTaskAccordian'), getDOM('fireTaskActions')];
  let task = opened;
  let isSending = false;
  const planned = plannedFor(equipment);
  const unsent = new Unsent();

  async function fireNow(): Promise<void> {
    if (!(await agrees(STRINGS.FIRE_TASK))) return;
    // It may have been issued in another window meanwhile.
    if (task.isFired) return;
    await fire(equipment, task);
    const openTasks = moduleLink('tasksOfEquipment');
    const isOnline = () => whileUserWaits(() => getIsOnline(true));
    if (getPMO().syncMode !== 'AUTO' || !openTasks || !(await isOnline())) {
      await nalert(STRINGS.TASK_AFTER_REFRESH);
      return;
    }
    isSending = true;
    draw();
    const isIssued = await allSent(planned.keys, signal);
    isSending = false;
    if (signal.aborted || !isIssued) return draw();
    // From the open tasks, Back then leads to the equipment.
    await leave({ withOpener: true });
    await openTasks(equipment);
  }

  const next = ({ isFired }: PlannedTask) =>
    isFired
      ? html`<p id="progressFireTask" role="status">
          ${isSending ? html`<span class="spinner"></span> Sending it. Please wait.` : badge(FIRED)}
        </p>`
      : html`<button id="btnFireTask" class="main" @click=${tap(fireNow)}>Fire Now</button>`;

  function draw(): void {
    if (signal.aborted) return;
    render(task.taskName, title);
    render(contentOf(task), content);
    const refused = unsent
      .refusedOf(planned.keys)
      .filter(({ write, isWaiting }) => !isWaiting && write.parameters[ISSUE] === task.id);
    render(refused.length > 0 ? refusedRows(refused) : next(task), actions);
  }

  const show = (tasks: readonly PlannedTask[] | undefined) => {
    // The server lists only what hasn't been issued yet.
    if (tasks) task = tasks.find(({ id }) => id === task.id) ?? { ...task, isFired: true };
    draw();
  };
  unsent.follow(draw, signal);
  await watch(planned, show, signal);
}

/**
 * Resolves once no change is pending, or the user has left the page; false if one under these keys was refused
 * or deleted.
 */
async function allSent(keys: readonly string[], signal: AbortSignal): Promise<boolean> {
  let isSent = true;
  const drained = new Promise<void>((resolve) => {
    onQueue((event) => {
      const isEnded = event.type === 'refused' || event.type === 'deleted';
      if (isEnded && keys.includes(event.recordKey ?? '')) isSent = false;
      if (event.type === 'drained') resolve();
    }, signal);
    signal.addEventListener('abort', () => resolve());
  });
  if (await hasCallsInstant()) await drained;
  return isSent;
}

function contentOf(task: PlannedTask) {
  return html`<details id="fireTaskDetails" open>
      <summary><h2>Details</h2></summary>
      <div class="record-facts" id="fireTaskDetailsList">
        <dl class="facts">
          ${fact(STRINGS.TASK_NAME, task.taskName)}${fact('TASK ID', task.taskId)}
          ${fact('EQUIPMENT', task.equipment)}${fact(getPMO().referToBuildingAs.toUpperCase(), task.buildingName)}
          ${fact(STRINGS.DETAILS, task.details)}${fact(STRINGS.ASSIGNED_TO, task.assignedTo)}
          ${fact('START DATE', formatDtOnly(task.startDate))}${fact('FREQUENCY', task.frequency)}
        </dl>
      </div>
    </details>
    ${lines('liFireTaskSteps', 'Steps', task.steps)}
    ${lines('liFireTaskMeterReadings', 'Meter Readings', task.meterReadings)}
    ${lines('liFireTaskPartsAndTools', 'Parts and Tools', task.partsAndTools)}`;
}

function lines(id: string, title: string, all: readonly string[]) {
  if (all.length === 0) return nothing;
  return html`<details id=${id} open>
    <summary><h2>${title}</h2></summary>
    <div class="fields">${all.map((line, index) => html`<p>${index + 1}. ${line}</p>`)}</div>
  </details>`;
}

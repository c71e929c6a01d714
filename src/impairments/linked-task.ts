/** The linked PM task of an impairment. A tap opens it; another one can be linked with a network. */
import { html, nothing } from 'lit-html';
import { hasCallsInstant } from '../core/queue/queue.ts';
import { isOnline } from '../core/requests/online.ts';
import { getPMO } from '../core/session/session.ts';
import { agrees } from '../kit/dialogs.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { tap } from '../kit/controls/binding.ts';
import { protectOnlineLink } from '../kit/controls/online-links.ts';
import { row } from '../kit/views/rows.ts';
import { isOpenable, open } from '../records/modules.ts';
import { moduleLink, type PickedTask } from '../records/module-links.ts';
import { checkForServerUpdates } from '../sync/on-demand/check.ts';

interface Linked {
  /** The last part of the ids. */
  readonly suffix: 'ImpEdit' | 'ImpCreate';
  /** The building whose tasks are offered first; '' for any. */
  readonly buildingId: string;
  readonly task: PickedTask | undefined;
  readonly mayChange: boolean;
  readonly link: (task: PickedTask) => unknown;
  readonly delink: () => unknown;
}

export function linkedTask({ suffix, buildingId, task, mayChange, link, delink }: Linked) {
  const pick = moduleLink('pickTask');
  async function choose(): Promise<void> {
    const picked = await pick?.(buildingId);
    if (picked) await link(picked);
  }
  return html`<div class="fields">
    ${task ? shownTask(suffix, task) : nothing}
    ${
      mayChange && task
        ? html`<button id="btnDelinkTask${suffix}" @click=${tap(delink)}>De-link Task</button>`
        : nothing
    }
    ${
      mayChange && !task && pick && !getPMO().vendorEmployee
        ? html`<button
            id="btnLinkTask${suffix}"
            class=${isOnline() ? nothing : 'offline'}
            @click=${tap(() => protectOnlineLink(choose))}
          >
            Link Task
          </button>`
        : nothing
    }
  </div>`;
}

/** For users without PM tasks, the row doesn't open anything. */
function shownTask(suffix: string, { id, name }: PickedTask) {
  return html`<ul class="rows">
    ${row({
      id: `linkedTasksSection${suffix}`,
      title: name,
      lines: [`ID ${id}`],
      open: isOpenable('pms') ? () => openTask(id) : undefined,
    })}
  </ul>`;
}

async function openTask(id: string): Promise<void> {
  if (getPMO().syncMode === 'ON-DEMAND' && (await hasCallsInstant())) {
    if (!(await agrees(STRINGS.TASK_CHANGED, STRINGS.CANCEL_REFRESH_BUTTONS))) return;
    await checkForServerUpdates('pms', { upAndDown: true, forceSyncModule: true });
  }
  await open('pms', id, { backHere: true });
}

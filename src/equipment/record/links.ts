/** The links from a piece of equipment: to its tasks, its codes and its history. */
import { html, nothing } from 'lit-html';
import { STRINGS } from '../../core/strings/strings.ts';
import { tap } from '../../kit/controls/binding.ts';
import { ask, transition } from '../../kit/pages.ts';
import { icon, type IconName } from '../../kit/views/icons.ts';
import { moduleLink } from '../../records/module-links.ts';
import type { MakeSection } from './section.ts';
import type { ScannedCode } from './scanned-code.ts';

export const links =
  (scanned: ScannedCode): MakeSection =>
  ({ redraw }) => {
    /** A code that the user scans there can be added here. */
    async function showCodes(id: string): Promise<void> {
      const code = await ask('pageEquipmentQrCodes', { id, mayAdd: !scanned.code });
      if (!code) return;
      scanned.code = code;
      redraw();
    }

    return ({ record: { id, name, buildingId, qrCodes } }) => {
      const row = (rowId: string, sign: IconName, title: string, open: () => unknown) =>
        html`<li>
          <button class="row more" id=${rowId} @click=${tap(open)}>
            ${icon(sign)}<span class="row-what"><span class="row-title">${title}</span></span>
          </button>
        </li>`;
      const codes = qrCodes.length > 0 ? STRINGS.QR_CODES : STRINGS.NO_QR_CODES;
      const openTasks = moduleLink('tasksOfEquipment');
      return html`<ul class="rows" id="eqLinks">
        ${
          openTasks
            ? row('btnEqTasks', 'task', 'Open Tasks', () => openTasks({ id, buildingId }))
            : nothing
        }
        ${row('btnEqUpcomingTasks', 'plan', 'Upcoming Tasks', () =>
          transition('pageEqUpcomingTasksList', { id, buildingId }),
        )}
        ${row('btnEqQRCodes2', 'scan', codes, () => showCodes(id))}
        ${row('btnEqHistory', 'clock', 'History', () =>
          transition('pageEquipmentHistory', { id, name }),
        )}
      </ul>`;
    };
  };

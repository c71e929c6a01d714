/** Where the record of a piece of equipment leads to. */
import { html, nothing } from 'lit-html';
import { STRINGS } from '../../core/strings/strings.ts';
import { tap } from '../../kit/controls/binding.ts';
import { ask, transition } from '../../kit/pages.ts';
import { icon, type IconName } from '../../kit/views/icons.ts';
import { moduleLink } from '../../records/module-links.ts';
import type { MakeSection } from './section.ts';
import type { Waiting } from './scanned-code.ts';

export const links =
  (waiting: Waiting): MakeSection =>
  ({ redraw }) => {
    /** Where the user scans another one, it waits here to be added. */
    async function showCodes(id: string): Promise<void> {
      const scanned = await ask('pageEquipmentQrCodes', { id, mayAdd: !waiting.code });
      if (!scanned) return;
      waiting.code = scanned;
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

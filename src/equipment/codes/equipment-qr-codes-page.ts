/** The page with the codes of a piece of equipment. They can be deleted, and others scanned to be added. */
import { html, nothing, render } from 'lit-html';
import { getPartialBuildingList } from '../../buildings/buildings.ts';
import { locationCodes } from '../../buildings/locations/location-codes.ts';
import { getPMO } from '../../core/session/session.ts';
import { nalert } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { sayDay } from '../../core/text/dates.ts';
import { device } from '../../device/bridge.ts';
import { getDOM, tap } from '../../kit/controls/binding.ts';
import { tick } from '../../kit/controls/fields.ts';
import { say } from '../../kit/news.ts';
import type { Visit } from '../../kit/pages.ts';
import { icon } from '../../kit/views/icons.ts';
import { empty } from '../../kit/views/states.ts';
import { refreshIndicator } from '../../records/refresh-indicator.ts';
import { watch } from '../../records/watch.ts';
import { deleteCodes } from '../changes.ts';
import type { Equipment } from '../equipment.ts';
import { findEquipment, getEquipmentById } from '../loaders.ts';
import { allEquipment, equipmentCodes, equipmentKey } from '../repository.ts';
import markup from './equipment-qr-codes-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageEquipmentQrCodes: {
      readonly id: string;
      /** False while another scanned code hasn't been added yet. */
      readonly mayAdd: boolean;
    };
  }
  interface Answers {
    /** A scanned code that isn't assigned to anything. */
    pageEquipmentQrCodes: string;
  }
}

export async function pageEquipmentQrCodesShown({
  args: { id, mayAdd },
  answer,
  leave,
  signal,
}: Visit<'pageEquipmentQrCodes'>): Promise<void> {
  const [content, actions] = [getDOM('equipment-qr-codes-container'), getDOM('eqCodesActions')];
  refreshIndicator('refreshIndicatorEqCodes', 'pms', signal, () =>
    findEquipment(getEquipmentById(id)),
  );
  let equipment: Equipment | undefined;
  let chosen: readonly string[] = [];

  async function remove(): Promise<void> {
    const isLast = equipment!.qrCodes.every(({ externalKey }) => chosen.includes(externalKey));
    await deleteCodes(equipment!, chosen);
    chosen = [];
    say(STRINGS.QR_DELETED);
    if (isLast) await leave();
    else draw();
  }

  async function add(): Promise<void> {
    const code = await device.scanner.scan();
    if (!code) return;
    const fault = await faultWith(code);
    if (fault) await nalert(fault);
    else await answer(code);
  }

  function draw(): void {
    if (!equipment || signal.aborted) return;
    const { name, qrCodes } = equipment;
    const choose = (code: string, isChosen: boolean) => {
      chosen = isChosen ? [...chosen, code] : chosen.filter((other) => other !== code);
      draw();
    };
    render(
      html`<div class="card fields">
        <h2>${name}</h2>
        ${qrCodes.map(({ externalKey: code, createdBy, dateCreated }) =>
          tick({
            id: code,
            label: html`<span class="row-what">
              <strong class="row-title">${code}</strong>
              <span>Added by: ${createdBy} on ${sayDay(dateCreated)}</span>
            </span>`,
            isTicked: chosen.includes(code),
            change: (isChosen) => choose(code, isChosen),
          }),
        )}
        ${qrCodes.length === 0 ? empty({ title: 'No QR Codes' }) : nothing}
      </div>`,
      content,
    );
    render(
      html`<button
          id="btnDeleteQRCode"
          class="danger"
          ?disabled=${chosen.length === 0}
          @click=${tap(remove)}
        >
          Delete Code
        </button>
        ${
          getPMO().vendorEmployee
            ? nothing
            : html`<button
                id="btnAddNewQRCode"
                class="main"
                aria-disabled=${!mayAdd}
                @click=${tap(() => (mayAdd ? add() : nalert(STRINGS.QR_WAITS)))}
              >
                ${icon('scan')}Add Code
              </button>`
        }`,
      actions,
    );
  }

  await watch(
    {
      keys: [equipmentKey(id)],
      read: () => allEquipment.read(id),
    },
    (latest) => {
      equipment = latest ?? equipment;
      draw();
    },
    signal,
  );
}

/** Why a code can't be added; undefined if it can. */
async function faultWith(code: string): Promise<string | undefined> {
  if (await equipmentCodes.find(code)) return STRINGS.QR_ASSIGNED;
  const door = await locationCodes.find(code);
  if (!door) return undefined;
  const buildings = await getPartialBuildingList('names');
  const isAllowed = buildings.some(({ buildingId }) => buildingId === door.buildingId);
  return isAllowed ? STRINGS.QR_REGISTERED : STRINGS.NO_EQ_FOR_BUILDING;
}

/**
 * Finds equipment of one building: on the device, where all of it is once the building was chosen for
 * the first time, and with a network also on the server.
 */
import { html, nothing, render } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { setLastAccessedBuilding } from '../../buildings/last-building.ts';
import { hasCallsInstant } from '../../core/queue/queue.ts';
import { getIsOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { nalert } from '../../core/strings/alerts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { getDOM, tap } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { attempt } from '../../kit/failures.ts';
import { transition, type Place, type Visit } from '../../kit/pages.ts';
import { loading, progress } from '../../kit/views/states.ts';
import { refreshIndicator } from '../../records/refresh-indicator.ts';
import { watch } from '../../records/watch.ts';
import { tellLoadFailure } from '../../sync/engine/failure.ts';
import { searchedBuilding, type Chosen } from '../building-choice.ts';
import {
  downloadEquipment,
  equipmentRequest,
  findEquipment,
  haveEquipment,
  renewLayouts,
} from '../loaders.ts';
import { equipmentCodes, equipmentIn } from '../repository.ts';
import markup from './eq-search-page.html?raw';
import { findMatches, type Criteria } from './matches.ts';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    /** `code` was scanned and belongs to nothing yet, '' for none: it is for what is found here. */
    pageEqSearch: { readonly code: string };
  }
}

const NONE = { id: '0', name: '-- Select --' };
const ALL: Criteria = { categoryId: '0', status: '0', text: '', assetTag: '', isCritical: false };

export function pageEqSearchLoaded({ args, signal }: Place<'pageEqSearch'>): void {
  const places = { content: getDOM('eqSearchAccordion'), actions: getDOM('eqSearchActions') };
  void attempt(() => showSearch(places, args.code, signal));
}

export function pageEqSearchShown({ signal }: Visit<'pageEqSearch'>): void {
  void renewLayouts();
  refreshIndicator('refreshIndicatorEqSearch', 'pms', signal);
}

async function showSearch(
  { content, actions }: Readonly<Record<'content' | 'actions', HTMLElement>>,
  code: string,
  signal: AbortSignal,
): Promise<void> {
  const session = getPMO();
  const buildings = await searchedBuilding('ddBuildingEq');
  let building = buildings.none;
  let criteria = ALL;
  let state: unknown = nothing;
  /** Whether the building's equipment is on the device. */
  let isHere = false;
  /** '' once the code belongs to what was found. */
  let waiting = code;

  async function chooseBuilding(chosen: Chosen): Promise<void> {
    building = chosen;
    criteria = ALL;
    isHere = false;
    state = nothing;
    draw();
    if (!chosen.buildingId) return;
    const isStill = () => building === chosen && !signal.aborted;
    const { rows } = equipmentIn(chosen.buildingId);
    if (await rows.read()) void haveEquipment(chosen.buildingId);
    else if (!(await getIsOnline())) {
      if (!isStill()) return;
      await nalert(STRINGS.NEED_CON_FOR_EQ_REC_FOR_BUILDING);
      if (isStill()) await chooseBuilding(buildings.none);
      return;
    } else if (!(await download(chosen.buildingId, isStill))) return;
    if (!isStill()) return;
    isHere = true;
    state = nothing;
    draw();
  }

  /** The user may choose another one meanwhile: it comes all the same. */
  async function download(buildingId: string, isStill: () => boolean): Promise<boolean> {
    const words = 'Downloading equipment records for the building';
    const tell = (done = 0, total = 0) => {
      if (!isStill()) return;
      const how = total > 0 ? progress(words, done, total) : loading(words);
      state = html`<div id="eqSearchDiv">${how}</div>`;
      draw();
    };
    tell();
    try {
      await downloadEquipment(buildingId, {
        watcher: { progress: ({ done, total }) => tell(done, total) },
      });
      return true;
    } catch (error) {
      if (isStill()) {
        await chooseBuilding(buildings.none);
        await tellLoadFailure(error);
      }
      return false;
    }
  }

  function enter(changes: Partial<Criteria>): void {
    criteria = { ...criteria, ...changes };
    state = nothing;
    draw();
  }

  async function search(): Promise<void> {
    const { buildingId } = building;
    const asked = criteria;
    void setLastAccessedBuilding(buildingId);
    const here = findMatches((await equipmentIn(buildingId).rows.read()) ?? [], asked);
    const found = here.length > 0 ? here : await searchServer(buildingId, asked);
    // The server takes its time: the user may have gone on.
    if (!content.isConnected || asked !== criteria || !found) return;
    const ids = found.map(({ serviceRequestId }) => serviceRequestId);
    if (ids.length === 1) await transition('pageEqRecord', { id: ids[0]!, code: waiting });
    else if (ids.length > 1) {
      await transition('pageEqList', { buildingId, ids, code: waiting });
    } else tell(STRINGS.NO_EQ_REC_REVIEW_SEARCH);
  }

  /** Undefined when it can't be asked now, which the user is told. */
  async function searchServer(buildingId: string, asked: Criteria) {
    if (!(await getIsOnline())) return [];
    if (await hasCallsInstant()) {
      tell(STRINGS.SEARCH_UNAVAILABLE2);
      return undefined;
    }
    return findEquipment(
      equipmentRequest({
        subTT: 'GetEquipmentListByAdvancedSearch',
        id_site: buildingId,
        eqcategoryid: asked.categoryId,
        eqstatus: asked.status,
        ...(asked.isCritical && { eqiscritical: true }),
        eqnamemakemodel: asked.text,
        eqassettag: asked.assetTag,
      }),
    );
  }

  function tell(words: string): void {
    state = html`<p id="equipmentSearchErrorMessage" class="lines" role="status">${words}</p>`;
    draw();
  }

  async function add(): Promise<void> {
    const { buildingId } = building;
    if (!buildingId) return nalert(STRINGS.SELECT_BUILDING);
    await transition('pageEqRecord', { buildingId, code: waiting });
  }

  const text = (field: 'text' | 'assetTag', id: string, label: string, hint = '') =>
    html`<label class="field">
      ${label}
      <input
        id=${id}
        autocomplete="off"
        enterkeyhint="search"
        placeholder=${hint}
        .value=${live(criteria[field])}
        @input=${({ target }: Event) => enter({ [field]: (target as HTMLInputElement).value })}
      />
    </label>`;

  function select(id: string, label: string, field: 'categoryId' | 'status', all: (typeof NONE)[]) {
    const rows = [NONE, ...all];
    return choice({
      id,
      label,
      rows,
      chosen: rows.find((row) => row.id === criteria[field]),
      choose: (row) => enter({ [field]: row.id }),
    });
  }

  /** The keyboard's own Search. */
  function submit(event: Event): void {
    event.preventDefault();
    document.getElementById('btnSearchEq')?.click();
  }

  function draw(): void {
    if (signal.aborted) return;
    const hasCategory = isHere && criteria.categoryId !== '0';
    const isReady = hasCategory && criteria.status !== '0';
    render(
      html`<form class="card fields" @submit=${submit}>
        ${
          waiting
            ? html`<p>Find the equipment that this code belongs to: <strong>${waiting}</strong></p>`
            : nothing
        }
        ${buildings.control(building, chooseBuilding)}
        ${
          isHere
            ? select('ddCategoryEq', 'CATEGORY', 'categoryId', [...session.equipmentCategoryTypes])
            : nothing
        }
        ${
          hasCategory
            ? select('ddStatusEq', 'STATUS', 'status', [...session.equipmentStatusTypes])
            : nothing
        }
        ${
          isReady
            ? html`${text('text', 'txtNameEq', 'NAME, MAKE OR MODEL', 'Accepts partial values')}
                ${text('assetTag', 'txtAssetEq', 'ASSET TAG (OPTIONAL)')}
                <label class="tick">
                  <input
                    type="checkbox"
                    id="chkCriticalEquipment"
                    .checked=${live(criteria.isCritical)}
                    @change=${({ target }: Event) =>
                      enter({ isCritical: (target as HTMLInputElement).checked })}
                  />
                  CRITICAL
                </label>`
            : nothing
        }
        ${state}
      </form>`,
      content,
    );
    render(
      html`${
        session.isEquipmentAddAllowed
          ? html`<button id="btnNewEqRecord" @click=${tap(add)}>Add Equipment</button>`
          : nothing
      }
      ${
        isReady
          ? html`<button id="btnSearchEq" class="main" @click=${tap(search)}>Search</button>`
          : nothing
      }`,
      actions,
    );
  }

  if (code) {
    const owner = { keys: equipmentCodes.keys, read: () => equipmentCodes.find(code) };
    const show = (machine: unknown) => {
      waiting = machine ? '' : code;
      draw();
    };
    void watch(owner, show, signal);
  }
  await chooseBuilding(buildings.first);
}

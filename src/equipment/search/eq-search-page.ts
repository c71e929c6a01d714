/**
 * Finds equipment of one building: on the device, where all of it is once the building was chosen for
 * the first time, and with a network also on the server.
 */
import { html, nothing, render } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { getPartialBuildingList } from '../../buildings/buildings.ts';
import { getLastAccessedBuilding, setLastAccessedBuilding } from '../../buildings/last-building.ts';
import { hasCallsInstant } from '../../core/queue/queue.ts';
import { getIsOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { nalert } from '../../core/strings/alerts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { getDOM, tap } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { attempt } from '../../kit/failures.ts';
import { transition, type Place, type Visit } from '../../kit/pages.ts';
import { progress } from '../../kit/views/states.ts';
import { bindRefreshIndicator, showRefreshIndicator } from '../../records/refresh-indicator.ts';
import { onCounters } from '../../sync/counters.ts';
import { downloadEquipment, findEquipment, haveEquipment } from '../loaders.ts';
import { equipmentIn } from '../repository.ts';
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
  bindRefreshIndicator('refreshIndicatorEqSearch', 'pms');
  const places = { content: getDOM('eqSearchAccordion'), actions: getDOM('eqSearchActions') };
  void attempt(() => showSearch(places, args.code, signal));
}

export function pageEqSearchShown({ signal }: Visit<'pageEqSearch'>): void {
  onCounters((counters) => {
    showRefreshIndicator('refreshIndicatorEqSearch', 'pms', counters);
  }, signal);
}

async function showSearch(
  { content, actions }: Readonly<Record<'content' | 'actions', HTMLElement>>,
  code: string,
  signal: AbortSignal,
): Promise<void> {
  const session = getPMO();
  const [names, last] = await Promise.all([
    getPartialBuildingList('names'),
    getLastAccessedBuilding(),
  ]);
  const buildings = [
    { buildingId: '0', buildingName: `-- Select ${session.referToBuildingAs} --` },
    ...names,
  ];
  let building = buildings[0]!;
  let criteria = ALL;
  let state: unknown = nothing;
  /** Whether the building's equipment is on the device. */
  let isHere = false;

  async function chooseBuilding(chosen: typeof building): Promise<void> {
    building = chosen;
    criteria = ALL;
    isHere = false;
    state = nothing;
    draw();
    if (chosen.buildingId === '0') return;
    const isStill = () => building === chosen && !signal.aborted;
    const { rows } = equipmentIn(chosen.buildingId);
    if (await rows.read()) void haveEquipment(chosen.buildingId);
    else if (!(await getIsOnline())) {
      if (!isStill()) return;
      await nalert(STRINGS.NEED_CON_FOR_EQ_REC_FOR_BUILDING);
      if (isStill()) await chooseBuilding(buildings[0]!);
      return;
    } else if (!(await download(chosen.buildingId, isStill))) return;
    if (!isStill()) return;
    isHere = true;
    state = nothing;
    draw();
  }

  /** The user may choose another one meanwhile: it comes all the same. */
  async function download(buildingId: string, isStill: () => boolean): Promise<boolean> {
    const tell = (done = 0, total = 1) => {
      if (!isStill()) return;
      const words = 'Downloading equipment records for the building';
      state = html`<div id="eqSearchDiv" role="status">${progress(words, done, total)}</div>`;
      draw();
    };
    tell();
    try {
      await downloadEquipment(buildingId, {
        watcher: { progress: ({ done, total }) => tell(done, total) },
      });
      return true;
    } catch (error) {
      if (!isStill()) return false;
      await chooseBuilding(buildings[0]!);
      throw error;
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
    if (signal.aborted || asked !== criteria || !found) return;
    const ids = found.map(({ serviceRequestId }) => serviceRequestId);
    if (ids.length === 1) await transition('pageEqRecord', { id: ids[0]!, code });
    else if (ids.length > 1) await transition('pageEqList', { buildingId, ids, code });
    else tell(STRINGS.NO_EQ_REC_REVIEW_SEARCH);
  }

  /** Undefined when it can't be asked now, which the user is told. */
  async function searchServer(buildingId: string, asked: Criteria) {
    if (!(await getIsOnline())) return [];
    if (await hasCallsInstant()) {
      tell(STRINGS.SEARCH_UNAVAILABLE2);
      return undefined;
    }
    return findEquipment({
      subTT: 'GetEquipmentListByAdvancedSearch',
      id_site: buildingId,
      eqcategoryid: asked.categoryId,
      eqstatus: asked.status,
      ...(asked.isCritical && { eqiscritical: true }),
      eqnamemakemodel: asked.text,
      eqassettag: asked.assetTag,
    });
  }

  function tell(words: string): void {
    state = html`<p id="equipmentSearchErrorMessage" class="lines" role="status">${words}</p>`;
    draw();
  }

  async function add(): Promise<void> {
    const { buildingId } = building;
    if (buildingId === '0') return nalert(STRINGS.SELECT_BUILDING);
    await transition('pageEqRecord', { buildingId, code });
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
          code
            ? html`<p>Find the equipment that this code belongs to: <strong>${code}</strong></p>`
            : nothing
        }
        ${choice({
          id: 'ddBuildingEq',
          label: 'BUILDING',
          rows: buildings,
          chosen: building,
          textOf: ({ buildingName }) => buildingName,
          choose: chooseBuilding,
        })}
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

  await chooseBuilding(names.find(({ buildingId }) => buildingId === last) ?? buildings[0]!);
}

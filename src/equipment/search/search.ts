/** A search for equipment of one building, as far as the user has got with it. */
import { setLastAccessedBuilding } from '../../buildings/last-building.ts';
import { getIsOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { nalert } from '../../core/strings/alerts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import type { Named } from '../../core/text/decode.ts';
import { currentPage, transition } from '../../kit/pages.ts';
import { tellLoadFailure } from '../../sync/engine/failure.ts';
import type { Progress } from '../../sync/engine/run.ts';
import type { Chosen } from '../building-choice.ts';
import { downloadEquipment, haveEquipment } from '../loaders.ts';
import { equipmentIn } from '../repository.ts';
import { find } from './find.ts';
import type { Criteria } from './matches.ts';

const NOWHERE: Chosen = { buildingId: '' };
const ALL: Criteria = { categoryId: '0', status: '0', text: '', assetTag: '', isCritical: false };

/** What is chosen from the organization's own lists. */
export type Listed = 'categoryId' | 'status';

export function offeredFor(name: Listed): readonly Named[] {
  const { equipmentCategoryTypes, equipmentStatusTypes } = getPMO();
  return name === 'status' ? equipmentStatusTypes : equipmentCategoryTypes;
}

type Download = Pick<Progress, 'done' | 'total'>;

export class Search {
  building = NOWHERE;
  criteria = ALL;
  /** Whether the building's equipment is on the device. */
  isHere = false;
  /** How far its download has got. */
  download: Download | undefined;
  /** What came of the search, in words. */
  outcome = '';
  /** Was scanned and is for what is found; '' for none, or once it belongs to something. */
  code: string;

  readonly #redraw: () => void;
  readonly #signal: AbortSignal;

  constructor(code: string, redraw: () => void, signal: AbortSignal) {
    this.code = code;
    this.#redraw = redraw;
    this.#signal = signal;
  }

  /** A category and a status are the least to search by. */
  get isReady(): boolean {
    return this.isHere && this.isSettled('categoryId') && this.isSettled('status');
  }

  /** Nobody can choose where the organization has none. */
  isSettled(name: Listed): boolean {
    return this.criteria[name] !== '0' || offeredFor(name).length === 0;
  }

  enter(changes: Partial<Criteria>): void {
    this.criteria = { ...this.criteria, ...changes };
    this.outcome = '';
    this.#redraw();
  }

  async chooseBuilding(chosen: Chosen): Promise<void> {
    this.building = chosen;
    this.isHere = false;
    this.download = undefined;
    this.enter(ALL);
    if (!chosen.buildingId) return;
    const isThere = await this.#fetch(chosen);
    // They may have chosen another one meanwhile: its equipment comes all the same.
    if (this.building !== chosen || this.#signal.aborted) return;
    this.isHere = isThere;
    this.download = undefined;
    this.#redraw();
    if (!isThere) await this.chooseBuilding(NOWHERE);
  }

  /** False when the device can't have it, which the user was told. */
  async #fetch(chosen: Chosen): Promise<boolean> {
    const { buildingId } = chosen;
    const isStill = () => this.building === chosen && !this.#signal.aborted;
    if (await equipmentIn(buildingId).rows.read()) {
      void haveEquipment(buildingId);
      return true;
    }
    if (!(await getIsOnline())) {
      if (isStill()) await nalert(STRINGS.NEED_CON_FOR_EQ_REC_FOR_BUILDING);
      return false;
    }
    const progress = (download: Download) => {
      if (!isStill()) return;
      this.download = download;
      this.#redraw();
    };
    progress({});
    try {
      await downloadEquipment(buildingId, { watcher: { progress } });
      return true;
    } catch (error) {
      if (isStill()) await tellLoadFailure(error);
      return false;
    }
  }

  /** Opens what is found. */
  async search(): Promise<void> {
    const { criteria, code } = this;
    const { buildingId } = this.building;
    void setLastAccessedBuilding(buildingId);
    const ids = await find(buildingId, criteria);
    // The server takes its time: the user may have gone on.
    if (currentPage() !== 'pageEqSearch' || criteria !== this.criteria) return;
    if (ids?.length === 1) await transition('pageEqRecord', { id: ids[0]!, code });
    else if (ids && ids.length > 1) await transition('pageEqList', { buildingId, ids, code });
    else {
      this.outcome = ids ? STRINGS.NO_EQ_REC_REVIEW_SEARCH : STRINGS.SEARCH_UNAVAILABLE2;
      this.#redraw();
    }
  }

  async add(): Promise<void> {
    const { buildingId } = this.building;
    if (!buildingId) return nalert(STRINGS.SELECT_BUILDING);
    await transition('pageEqRecord', { buildingId, code: this.code });
  }
}

/** The state of a search for equipment of one building. */
import { setLastAccessedBuilding } from '../../buildings/last-building.ts';
import { getIsOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { nalert } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import type { Named } from '../../core/text/decode.ts';
import { currentPage, transition } from '../../kit/pages.ts';
import { whileUserWaits } from '../../kit/turns.ts';
import { tellLoadFailure } from '../../sync/engine/failure.ts';
import type { Progress } from '../../sync/engine/run.ts';
import type { Chosen } from '../building-choice.ts';
import { downloadEquipment, renewBuildingEquipment } from '../loaders.ts';
import { equipmentIn } from '../repository.ts';
import { find } from './find.ts';
import type { Criteria } from './matches.ts';

const NOWHERE: Chosen = { buildingId: '' };
const ALL: Criteria = { categoryId: '0', status: '0', text: '', assetTag: '', isCritical: false };

/** The criteria that are chosen from lists of the organization. */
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
  /** The progress of its download; undefined if there is none. */
  download: Download | undefined;
  /** Says what was found. */
  outcome = '';
  /** A scanned code for the equipment that is found. '' for none, or once it is assigned. */
  code: string;

  readonly #redraw: () => void;
  readonly #signal: AbortSignal;

  constructor(code: string, redraw: () => void, signal: AbortSignal) {
    this.code = code;
    this.#redraw = redraw;
    this.#signal = signal;
  }

  /** A search needs a category and a status. */
  get isReady(): boolean {
    return this.isHere && this.isSettled('categoryId') && this.isSettled('status');
  }

  /** Also true if the organization has none to choose from. */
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
    const isLoaded = await this.#fetch(chosen);
    // The user may have chosen another building meanwhile. This one's equipment is loaded all the same.
    if (this.building !== chosen || this.#signal.aborted) return;
    this.isHere = isLoaded;
    this.download = undefined;
    this.#redraw();
    if (!isLoaded) await this.chooseBuilding(NOWHERE);
  }

  /** False if the equipment can't be loaded, which the user is told. */
  async #fetch(chosen: Chosen): Promise<boolean> {
    const { buildingId } = chosen;
    const isStillChosen = () => this.building === chosen && !this.#signal.aborted;
    // The user may be entering new equipment meanwhile. When they are back, no building is chosen.
    const isWaiting = () => isStillChosen() && currentPage() === 'pageEqSearch';
    if (await equipmentIn(buildingId).rows.read()) {
      void renewBuildingEquipment(buildingId);
      return true;
    }
    const progress = (download: Download) => {
      if (!isStillChosen()) return;
      this.download = download;
      this.#redraw();
    };
    progress({});
    if (!(await getIsOnline())) {
      if (isWaiting()) await nalert(STRINGS.NEED_CON_FOR_EQ_REC_FOR_BUILDING);
      return false;
    }
    try {
      await downloadEquipment(buildingId, { watcher: { progress } });
      return true;
    } catch (error) {
      if (isWaiting()) await tellLoadFailure(error);
      return false;
    }
  }

  /** Opens the equipment that is found, or a list of it. */
  async search(): Promise<void> {
    const { criteria, code } = this;
    const { buildingId } = this.building;
    void setLastAccessedBuilding(buildingId);
    const ids = await whileUserWaits(() => find(buildingId, criteria));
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

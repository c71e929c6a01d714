/** The main menu: the modules that the user may use, and what waits on the phone and on the server. */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { locationCodes } from '../../buildings/locations/location-codes.ts';
import { nalert } from '../../kit/dialogs.ts';
import { VERSION } from '../../core/constants.ts';
import { getPMO, onSession } from '../../core/session/session.ts';
import { getKV, setKV } from '../../core/store/store.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { lazyModulesLoaded } from '../../kit/lazy-modules.ts';
import { bindEvent, getDOM, show, tap } from '../../kit/controls/binding.ts';
import type { Visit } from '../../kit/pages.ts';
import { painted } from '../../kit/painted.ts';
import { whileUserWaits } from '../../kit/turns.ts';
import { icon } from '../../kit/views/icons.ts';
import { moduleNamed } from '../../records/modules.ts';
import { refreshIndicator, waitingBadges } from '../../records/refresh-indicator.ts';
import { tiles, type Tile } from '../../records/tiles.ts';
import { onCounters, waiting, type Counters } from '../../sync/counters.ts';
import { quietly } from '../../sync/engine/failure.ts';
import { renewList } from '../../sync/engine/fresh.ts';
import { readUserPhoto } from '../../sync/login/user-photo.ts';
import { checkForServerUpdates } from '../../sync/on-demand/check.ts';
import { askToLogOut } from '../login/log-out.ts';
import markup from './menu-page.html?raw';
import './menu-page.css';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageMenu: void;
  }
}

/** What the tiles say. It is kept, so that the tiles don't change their size when the user comes back. */
const summaries = new Map<Tile, string>();
let counters: Counters | undefined;

export function pageMenuLoaded(): void {
  summaries.clear();
  counters = undefined;
  bindEvent('btnLogOut', 'click', askToLogOut);
}

export async function pageMenuShown({ signal }: Visit<'pageMenu'>): Promise<void> {
  show('mainQRScanner', !getPMO().vendorEmployee);
  bindEvent('mainQRScanner', 'click', async () => {
    const { scanCode } = await whileUserWaits(() => import('../../equipment/scan.ts'));
    await scanCode();
  });
  getDOM('loggedUserName').textContent = getPMO().username;
  draw();
  await painted();
  await lazyModulesLoaded();
  if (signal.aborted) return;

  refreshIndicator('refreshIndicatorMenu', 'all', signal);
  // Colleagues add codes to doors all the time, and the scanner on this page needs them.
  void quietly(renewList(locationCodes.key, (run) => locationCodes.load(run)));
  onCounters((now) => {
    counters = now;
    draw();
  }, signal);
  const counted = new Set<Tile>();
  // The server may let them use more since this log-in.
  onSession(() => void summarize(counted, signal), signal);
  void summarize(counted, signal);
  await drawPhoto();
  await tellWhatIsNew();
}

/** One module after the other: each may have thousands of rows to count. */
async function summarize(counted: Set<Tile>, signal: AbortSignal): Promise<void> {
  for (const tile of allowedTiles()) {
    if (signal.aborted) return;
    if (counted.has(tile)) continue;
    counted.add(tile);
    await moduleNamed(tile.name)?.summary?.((words) => {
      summaries.set(tile, words);
      draw();
    }, signal);
  }
}

async function drawPhoto(): Promise<void> {
  const holder = getDOM('loggedUserIcon');
  const photo = await readUserPhoto();
  const address = photo && URL.createObjectURL(photo);
  render(
    address
      ? html`<img src=${address} alt="" @load=${() => URL.revokeObjectURL(address)} />`
      : icon('person'),
    holder,
  );
}

const allowedTiles = () => tiles().filter(({ allowed }) => allowed(getPMO()));

function draw(): void {
  const counted = getPMO().syncMode === 'ON-DEMAND' ? counters : undefined;
  render(
    allowedTiles().map((tile) => {
      const module = moduleNamed(tile.name);
      return tileFor(tile, counted && module && waiting(counted, module));
    }),
    getDOM('menuTiles'),
  );
}

function tileFor(tile: Tile, waits: ReturnType<typeof waiting> | undefined): TemplateResult {
  const { name, id, label, icon: sign, badge } = tile;
  const openFresh = async () => {
    await whileUserWaits(lazyModulesLoaded);
    await checkForServerUpdates(name);
    await moduleNamed(name)!.open();
  };
  return html`<li>
    <button class="tile" id=${id} @click=${tap(openFresh)}>
      ${sign}
      <span class="row-what">
        <span class="row-title">${label}</span>
        <span>${summaries.get(tile)}</span>
      </span>
      ${waits ? waitingBadges(badge, waits) : nothing}
    </button>
  </li>`;
}

/** Shown once for each version. On a full disk it waits until that can be stored. */
async function tellWhatIsNew(): Promise<void> {
  if ((await getKV('whatIsNewVersion')) === VERSION) return;
  if (!(await tryStore(setKV('whatIsNewVersion', VERSION)))) return;
  await nalert(
    'This version includes bug fixes and performance improvements.',
    STRINGS.WHATS_NEW_BUTTON,
  );
}

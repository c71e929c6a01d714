/** Home: the modules that the user may use, and what waits on either side. */
import { html, render, type TemplateResult } from 'lit-html';
import { nalert } from '../../core/alerts.ts';
import { VERSION } from '../../core/constants.ts';
import { getPMO } from '../../core/session.ts';
import { getKV, setKV } from '../../core/store.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { bindEvent, getDOM, tap } from '../../kit/controls/binding.ts';
import type { Visit } from '../../kit/pages.ts';
import { icon, type IconName } from '../../kit/views/icons.ts';
import { modules, type Module } from '../../records/modules.ts';
import { indicator, onCounters, waiting, type Counters } from '../../sync/counters.ts';
import { checkForServerUpdates } from '../../sync/on-demand/check.ts';
import { askToLogOut } from '../login/log-out.ts';
import markup from './menu-page.html?raw';
import './menu-page.css';

export { markup };

export function pageMenuLoaded(): void {
  render(icon('person'), getDOM('loggedUserIcon'));
  render(icon('refresh'), getDOM('refreshIndicatorMenu'));
  bindEvent('btnLogOut', 'click', askToLogOut);
  bindEvent('refreshIndicatorMenu', 'click', () =>
    checkForServerUpdates('all', { upAndDown: true }),
  );
}

export async function pageMenuShown({ signal }: Visit): Promise<void> {
  getDOM('loggedUserName').textContent = getPMO().username;
  onCounters(draw, signal);
  await tellWhatIsNew();
}

function draw(counters: Counters): void {
  const session = getPMO();
  const state = indicator(counters, session, 'all');
  const sign = getDOM('refreshIndicatorMenu');
  sign.hidden = state === 'hidden';
  sign.classList.toggle('changes', state === 'changes');
  render(
    modules()
      .filter((module) => module.allowed(session))
      .map((module) => tile(module, state === 'hidden' ? undefined : waiting(counters, module))),
    getDOM('menuTiles'),
  );
}

function tile(
  { name, tile: { id, label, icon: sign, badge, open }, downloads }: Module,
  waits: { uploads: number; downloads: number } = { uploads: 0, downloads: 0 },
): TemplateResult {
  return html`<li>
    <button
      class="tile"
      id=${id}
      @click=${tap(async () => {
        if (downloads.length > 0) await checkForServerUpdates(name);
        await open();
      })}
    >
      ${sign}
      <span class="tile-label">${label}</span>
      ${count(`${badge}_upload`, 'upload', 'to send', waits.uploads)}
      ${count(`${badge}_download`, 'download', 'to fetch', waits.downloads)}
    </button>
  </li>`;
}

function count(id: string, sign: IconName, meaning: string, number: number): TemplateResult {
  return html`<span class="badge" id=${id} ?hidden=${number === 0}>
    ${icon(sign)}<span id="${id}_counter">${number}</span><span class="unseen">${meaning}</span>
  </span>`;
}

/** Once for each version, also after the first login. */
async function tellWhatIsNew(): Promise<void> {
  if ((await getKV('whatIsNewVersion')) === VERSION) return;
  await setKV('whatIsNewVersion', VERSION);
  await nalert(
    'This version includes bug fixes and performance improvements.',
    STRINGS.WHATS_NEW_BUTTON,
  );
}

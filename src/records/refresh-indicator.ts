/**
 * For ON-DEMAND mode, where the user decides when to synchronize: badges that count what waits to be sent and
 * to be fetched, and the button in a page's header that is red when something waits, and synchronizes.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { raceAbort } from '../core/race-abort.ts';
import { getPMO } from '../core/session/session.ts';
import { bindEvent, getDOM } from '../kit/controls/binding.ts';
import { icon } from '../kit/views/icons.ts';
import { indicator, onCounters } from '../sync/counters.ts';
import { checkForServerUpdates } from '../sync/on-demand/check.ts';
import type { ModuleName } from '../sync/modules.ts';
import './refresh-indicator.css';

/** The button, for one visit of its page. `afterRefresh` reads what is on screen and no refresh brings. */
export function refreshIndicator(
  id: string,
  module: ModuleName | 'all',
  signal: AbortSignal,
  afterRefresh: () => unknown = () => {},
): void {
  const sign = getDOM(id);
  render(icon('refresh'), sign);
  bindEvent(sign, 'click', async () => {
    const outcome = await checkForServerUpdates(module, { upAndDown: true, forceSyncModule: true });
    // Who has left the page by then needn't hear if that fails.
    if (outcome === 'refreshed') await raceAbort(Promise.resolve(afterRefresh()), signal);
  });
  onCounters((counters) => {
    const state = indicator(counters, getPMO(), module);
    sign.hidden = state === 'hidden';
    sign.classList.toggle('changes', state === 'changes');
  }, signal);
}

/** Two badges, each shown only if something waits. Their ids begin with `name`. */
export function waitingBadges(
  name: string,
  { uploads, downloads }: { readonly uploads: number; readonly downloads: number },
): TemplateResult {
  return html`<span class="waits" ?hidden=${uploads + downloads === 0}>
    ${count(`${name}_upload`, 'upload', 'to send', uploads)}
    ${count(`${name}_download`, 'download', 'to fetch', downloads)}
  </span>`;
}

function count(id: string, sign: 'upload' | 'download', meaning: string, number: number) {
  return html`<span class="badge" id=${id} ?hidden=${number === 0}>
    ${icon(sign)}<span id="${id}_counter">${number}</span><span class="unseen">${meaning}</span>
  </span>`;
}

/**
 * What the user sees while they decide when to synchronize: how much waits on either side, and the
 * sign in a page's header that turns red with it and sends and fetches it all when tapped.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { getPMO } from '../core/session/session.ts';
import { bindEvent, getDOM } from '../kit/controls/binding.ts';
import { icon } from '../kit/views/icons.ts';
import { indicator, onCounters } from '../sync/counters.ts';
import { checkForServerUpdates } from '../sync/on-demand/check.ts';
import type { ModuleName } from '../sync/modules.ts';
import './refresh-indicator.css';

/** For one visit of its page. `also` reads what the user looks at and the module doesn't load. */
export function refreshIndicator(
  id: string,
  module: ModuleName | 'all',
  signal: AbortSignal,
  also: () => unknown = () => {},
): void {
  const sign = getDOM(id);
  render(icon('refresh'), sign);
  bindEvent(sign, 'click', async () => {
    const outcome = await checkForServerUpdates(module, { upAndDown: true, forceSyncModule: true });
    if (outcome === 'refreshed') await also();
  });
  onCounters((counters) => {
    const state = indicator(counters, getPMO(), module);
    sign.hidden = state === 'hidden';
    sign.classList.toggle('changes', state === 'changes');
  }, signal);
}

/** Two badges, each there only when something waits. Their ids begin with `name`. */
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

/** The page with the history of a piece of equipment. It is always read from the server, and not stored. */
import { html, render } from 'lit-html';
import { RequestFailure } from '../../core/requests/failure.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { formatDt } from '../../core/text/dates.ts';
import { list, record, texts } from '../../core/text/decode.ts';
import { getDOM } from '../../kit/controls/binding.ts';
import type { Visit } from '../../kit/pages.ts';
import { empty, loading, unavailable } from '../../kit/views/states.ts';
import { keepFresh } from '../../sync/engine/fresh.ts';
import { startRun } from '../../sync/engine/run.ts';
import { requestFor, emptyIfRefused } from '../loaders.ts';
import markup from './equipment-history-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageEquipmentHistory: { readonly id: string; readonly name: string };
  }
}

export async function pageEquipmentHistoryShown({
  args: { id, name },
  signal,
}: Visit<'pageEquipmentHistory'>): Promise<void> {
  const content = getDOM('equipment-history-container');

  let isShown = false;
  async function show(): Promise<void> {
    if (!isShown) render(loading('Loading the history'), content);
    try {
      const entries = await readHistory(id, signal);
      isShown = true;
      if (entries.length === 0) render(empty({ title: STRINGS.NO_HISTORY }), content);
      else render(historyOf(name, entries), content);
    } catch (error) {
      if (signal.aborted) return;
      // Entries that are on screen stay.
      if (!isShown) render(unavailable({ title: STRINGS.NETWORK_REQUIRED }), content);
      if (!(error instanceof RequestFailure)) throw error;
    }
  }
  await keepFresh(show, signal);
}

type Entry = ReturnType<typeof decodeEntry>;
const decodeEntry = (value: unknown) => texts(record(value), 'date', 'createdBy', 'text');

function readHistory(id: string, signal: AbortSignal): Promise<readonly Entry[]> {
  const request = requestFor(id, 'GetEquipmentHistory');
  return startRun(
    'record',
    (run) =>
      emptyIfRefused(
        run.read(request, 'History.', ({ equipmentHistoryData }) =>
          list(equipmentHistoryData, decodeEntry),
        ),
      ),
    { signal },
  );
}

function historyOf(name: string, entries: readonly Entry[]) {
  return html`<div class="card fields">
    <h2>${name}</h2>
    ${entries.map(
      ({ date, createdBy, text }) =>
        html`<div class="row-what">
          <span class="row-title">${text}</span>
          <span>${[formatDt(date), createdBy].filter(Boolean).join(', ')}</span>
        </div>`,
    )}
  </div>`;
}

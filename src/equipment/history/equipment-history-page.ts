/** The page with the history of a piece of equipment. It is always read from the server, and not stored. */
import { html, render } from 'lit-html';
import { STRINGS } from '../../core/strings/strings.ts';
import { formatDt } from '../../core/text/dates.ts';
import { list, record, texts } from '../../core/text/decode.ts';
import { getDOM } from '../../kit/controls/binding.ts';
import type { Visit } from '../../kit/pages.ts';
import { empty } from '../../kit/views/states.ts';
import { Fetching } from '../../records/list/fetching.ts';
import { listIn } from '../../sync/engine/empty-lists.ts';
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

  let entries: readonly Entry[] | undefined;
  async function renew(): Promise<void> {
    entries = await readHistory(id, signal);
  }
  const fetching = new Fetching({ noun: 'the history', renew, needsNetwork: () => true }, draw);

  function draw(): void {
    if (signal.aborted) return;
    render(entries ? historyOf(name, entries) : fetching.state, content);
  }
  draw();
  await keepFresh(fetching.renew, signal);
}

type Entry = ReturnType<typeof decodeEntry>;
const decodeEntry = (value: unknown) => texts(record(value), 'date', 'createdBy', 'text');

function readHistory(id: string, signal: AbortSignal): Promise<readonly Entry[]> {
  const request = requestFor(id, 'GetEquipmentHistory');
  return startRun(
    'record',
    (run) =>
      emptyIfRefused(
        run.read(request, 'History.', (fields) => {
          const entries = listIn(fields, 'equipmentHistoryData')?.rows;
          return entries && list(entries, decodeEntry);
        }),
      ),
    { signal },
  );
}

function historyOf(name: string, entries: readonly Entry[]) {
  if (entries.length === 0) return empty({ title: STRINGS.NO_HISTORY });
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

/** The requests that were logged while Debugging was on, the newest first. */
import { html, render } from 'lit-html';
import { config } from '../../core/session/config.ts';
import { CONST } from '../../core/constants.ts';
import {
  clearRequestLog,
  readRequestLog,
  type LoggedRequest,
} from '../../core/requests/request-log.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { device } from '../../device/bridge.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { transition, type Visit } from '../../kit/pages.ts';
import { row, type Badge } from '../../kit/views/rows.ts';
import { empty, loading } from '../../kit/views/states.ts';
import markup from './bckg-actions-page.html?raw';
import { keepDrawing } from './keep-drawing.ts';
import { humanize } from './request-label.ts';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageBckgActions: void;
  }
}

export function pageBckgActionsLoaded(): void {
  const holder = getDOM('baList');
  bindEvent('btnClearCache', 'click', async () => {
    await clearRequestLog();
    await draw(holder);
  });
  bindEvent('btnSendCache', 'click', async () => {
    await device.mail.compose({
      to: [config().supportEmail],
      subject: 'Vantro Background Activities Log',
      body: JSON.stringify(await readRequestLog()),
    });
  });
  render(loading(), holder);
}

export async function pageBckgActionsShown({ signal }: Visit<'pageBckgActions'>): Promise<void> {
  const holder = getDOM('baList');
  await keepDrawing(() => draw(holder), CONST.TEN_SECONDS, signal);
}

async function draw(holder: HTMLElement): Promise<void> {
  const requests = (await readRequestLog()).toReversed();
  render(
    requests.length === 0
      ? empty({ title: STRINGS.NO_BCKG_ACT })
      : html`<ul class="rows">
          ${requests.map((request) =>
            row({
              title: humanize(request),
              lines: [`ID ${request.transactionId}`],
              badges: [outcomeOf(request)],
              when: [timeOf(request)],
              open: () => transition('pageBckgActionsDetails', { request }),
            }),
          )}
        </ul>`,
    holder,
  );
}

function outcomeOf({ status, failureCause }: LoggedRequest): Badge {
  if (status === CONST.STATUS_OK) return { label: String(status), tone: 'good' };
  if (failureCause) return { label: failureCause, tone: 'bad' };
  return status === undefined ? { label: 'Pending' } : { label: String(status), tone: 'bad' };
}

function timeOf({ startExecuting, endExecuting }: LoggedRequest): string {
  if (endExecuting === undefined) return '';
  return `${Math.round((endExecuting - startExecuting) / 100) / 10} seconds`;
}

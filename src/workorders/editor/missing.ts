/** In the place of a work order that the device doesn't have and the server doesn't give. */
import { html, type TemplateResult } from 'lit-html';
import { nalert } from '../../core/strings/alerts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { generateErrorLogAndSendbyEmail } from '../../core/queue/support-mail.ts';
import { tap } from '../../kit/controls/binding.ts';
import { icon } from '../../kit/views/icons.ts';
import { describe, LoadFailure } from '../../sync/engine/failure.ts';
import { reloadWorkOrders } from '../loaders.ts';

/** `reopen` comes after all work orders were read anew. */
export function missing(reopen: () => unknown, signal: AbortSignal): TemplateResult {
  async function reload(): Promise<void> {
    try {
      await reloadWorkOrders(signal);
    } catch (error) {
      await nalert(error instanceof LoadFailure ? STRINGS.RELOAD_DATA_ONLINE : describe(error));
      return;
    }
    await reopen();
  }

  return html`<div id="woError" class="message failed" role="alert">
    ${icon('warning')}
    <strong>Oops! Something went wrong.</strong>
    <p>This work order is not on your device. Reload your data to get it from the server.</p>
    <button id="btnReloadWOData" class="main" @click=${tap(reload)}>Reload Data</button>
    <button id="btnSendLog2" class="plain" @click=${tap(generateErrorLogAndSendbyEmail)}>
      Send Log
    </button>
  </div>`;
}

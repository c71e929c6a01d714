/** One queued call as it will be sent, and the session that it belongs to. */
import { html, render } from 'lit-html';
import { mask } from '../../core/log/mask.ts';
import type { QueueCallInfo } from '../../core/queue/queue.ts';
import { getPMO, type Session } from '../../core/session/session.ts';
import { exec } from '../../device/bridge.ts';
import type { ConnectionType } from '../../device/services.ts';
import { getDOM } from '../../kit/controls/binding.ts';
import { textField } from '../../kit/controls/fields.ts';
import type { Visit } from '../../kit/pages.ts';
import { fact } from '../../kit/views/facts.ts';
import './logs.css';
import markup from './transaction-details-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageTransactionDetails: { readonly call: QueueCallInfo };
  }
}

const CONNECTIONS: Readonly<Record<ConnectionType, string>> = {
  unknown: 'Unknown connection',
  ethernet: 'Ethernet connection',
  wifi: 'WiFi connection',
  '2g': 'Cell 2G connection',
  '3g': 'Cell 3G connection',
  '4g': 'Cell 4G connection',
  cellular: 'Cell generic connection',
  none: 'No network connection',
};
const LONGEST_CALL = 10_000;
const SHOWN = [
  'pmoId',
  'showWO',
  'showPM',
  'showIncidents',
  'showInspections',
  'showTenantComm',
  'endpoint',
  'vendorEmployee',
  'protocol',
  'upgradeAvailable',
] as const satisfies readonly (keyof Session)[];

export function nameOf({ subTT, fsbmt }: QueueCallInfo): string {
  return fsbmt ? `${subTT} / ${fsbmt}` : subTT;
}

export async function pageTransactionDetailsShown({
  args: { call },
}: Visit<'pageTransactionDetails'>): Promise<void> {
  const body = getDOM('transactDetailsBody');
  const connection = await exec('Network', 'connection', []);
  const session = getPMO();
  render(
    html`<dl class="facts">
        ${fact('Request ID: ', call.reqId)} ${fact('Request Type: ', nameOf(call))}
        ${fact('Request fTime: ', call.fTime)} ${fact('Request Status: ', call.reqStatus)}
        ${fact('Connection type: ', CONNECTIONS[connection])} ${fact('Full URL: ', mask(call.url))}
        ${fact('Server response: ', call.serverResponse)}
      </dl>
      ${textField({
        id: 'txtTransactionData',
        label: 'Raw data:',
        value: call.call ? mask(JSON.stringify(call.call)).slice(0, LONGEST_CALL) : '',
        lines: 4,
      })}
      <h2>PMO data</h2>
      <dl class="facts">
        ${fact('username(name): ', session.username)} ${fact('id(userId): ', session.id)}
        ${fact('lprty(partyId): ', session.lprty)}
        ${SHOWN.map((name) => fact(`${name}: `, session[name]))}
      </dl>`,
    body,
  );
}

/** One queued call as it will be sent, and the session that it belongs to. */
import { html, render } from 'lit-html';
import type { QueueCallInfo } from '../../core/queue/queue.ts';
import { getPMO } from '../../core/session/session.ts';
import { exec } from '../../device/bridge.ts';
import type { ConnectionType } from '../../device/services.ts';
import { getDOM } from '../../kit/controls/binding.ts';
import { transition } from '../../kit/pages.ts';
import { facts } from './facts.ts';
import markup from './transaction-details-page.html?raw';

export { markup };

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

let viewed: QueueCallInfo;

export async function viewTransaction(call: QueueCallInfo): Promise<void> {
  viewed = call;
  await transition('pageTransactionDetails');
}

export function nameOf({ subTT, fsbmt }: QueueCallInfo): string {
  return fsbmt ? `${subTT} / ${fsbmt}` : subTT;
}

export async function pageTransactionDetailsShown(): Promise<void> {
  const connection = await exec('Network', 'connection', []);
  const session = getPMO();
  render(
    html`${facts([
        ['Request ID: ', viewed.reqId],
        ['Request Type: ', nameOf(viewed)],
        ['Request fTime: ', viewed.fTime],
        ['Request Status: ', viewed.reqStatus],
        ['Connection type: ', CONNECTIONS[connection]],
        ['Full URL: ', viewed.url],
        ['Server response: ', viewed.serverResponse],
      ])}
      <label class="field">
        Raw data:
        <textarea
          id="txtTransactionData"
          readonly
          .value=${JSON.stringify(viewed.call).slice(0, LONGEST_CALL)}
        ></textarea>
      </label>
      <h2>PMO data</h2>
      ${facts([
        ['username(name): ', session.username],
        ['id(userId): ', session.id],
        ['lprty(partyId): ', session.lprty],
        ['pmoId: ', session.pmoId],
        ['showWO: ', session.showWO],
        ['showPM: ', session.showPM],
        ['showIncidents: ', session.showIncidents],
        ['showInspections: ', session.showInspections],
        ['showTenantComm: ', session.showTenantComm],
        ['endpoint: ', session.endpoint],
        ['vendorEmployee: ', session.vendorEmployee],
        ['protocol: ', session.protocol],
        ['upgradeAvailable: ', session.upgradeAvailable],
      ])}`,
    getDOM('transactDetailsBody'),
  );
}

/**
 * A change that the server doesn't have: first what its author has entered, then the request for the support.
 * The change may be sent or deleted while this page is open.
 */
import { html, nothing, render } from 'lit-html';
import { CONST } from '../../core/constants.ts';
import { mask } from '../../core/log/mask.ts';
import {
  getCalls,
  getRefusedCalls,
  type QueueCallInfo,
  type RefusedCallInfo,
} from '../../core/queue/queue.ts';
import { explain } from '../../core/queue/support-mail.ts';
import { photoOf } from '../../core/queue/write.ts';
import { getPMO, type Session } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { device } from '../../device/bridge.ts';
import type { ConnectionType } from '../../device/services.ts';
import { getDOM } from '../../kit/controls/binding.ts';
import { textField } from '../../kit/controls/fields.ts';
import type { Visit } from '../../kit/pages.ts';
import { sayChange, sayReason, sayWhat } from '../../kit/say-change.ts';
import { fact } from '../../kit/views/facts.ts';
import { icon } from '../../kit/views/icons.ts';
import { badge, row, WAITING } from '../../kit/views/rows.ts';
import { showFile } from '../../photos/gallery/show-file.ts';
import { refusedRows, showChange } from '../../records/refused-rows.ts';
import { keepDrawing } from './keep-drawing.ts';
import './logs.css';
import { dependentsOf, remedies } from './remedies.ts';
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
  args,
  leave,
  signal,
}: Visit<'pageTransactionDetails'>): Promise<void> {
  const body = getDOM('transactDetailsBody');
  /** The latest state, which stays on screen after the change was sent or deleted. */
  let { call } = args;

  async function draw(): Promise<void> {
    const [refusedCalls, waiting, connection] = await Promise.all([
      getRefusedCalls(),
      getCalls(),
      device.network.connection(),
    ]);
    if (signal.aborted) return;
    const isThis = ({ reqId }: QueueCallInfo) => reqId === call.reqId;
    const refused = refusedCalls.find(isThis);
    const current = refused ?? waiting.find(isThis);
    call = current ?? call;
    const others = current ? dependentsOf([...refusedCalls, ...waiting], current) : [];
    // It can only be sent with the change that it depends on.
    const leader = refusedCalls.find(({ reqId }) => reqId === refused?.dependsOnReqId);
    const done = (isDeleted: boolean) => (isDeleted ? leave() : draw());
    render(
      html`<section class="card">
          <h2>${sayChange(call)}</h2>
          ${
            leader
              ? html`<p>${STRINGS.GOES_WITH}</p>
                  ${refusedRows([leader])}`
              : refused
                ? refusal(refused)
                : html`<p>${current ? badge(WAITING) : STRINGS.WAITS_NO_MORE}</p>`
          }
          ${entered(call)} ${dependentRows(others)}
          ${current && !leader ? remedies(current, done) : nothing}
        </section>
        ${technical(call, connection)}`,
      body,
    );
  }
  await keepDrawing(draw, CONST.THREE_SECONDS, signal);
}

const refusal = (call: RefusedCallInfo) =>
  html`<p class="fault">
    ${icon('warning')}
    <span>
      ${
        call.isLost
          ? STRINGS.LOST_ENTER_AGAIN
          : html`${call.isConflict ? STRINGS.DECIDED_SINCE : STRINGS.REFUSED} ${sayReason(call)}`
      }
    </span>
  </p>`;

/** Everything that was entered, unabridged, so that it can be copied and entered again. */
function entered({ write }: QueueCallInfo) {
  const photo = photoOf(write);
  const { enclosed } = write ?? {};
  return [
    write?.formValues
      ? html`<dl class="facts entered" id="enteredData">
          ${write.formValues.map(([label, value]) => fact(label, value))}
        </dl>`
      : nothing,
    photo ? html`<img alt="Photo" ${showFile(photo)} />` : nothing,
    enclosed && 'signature' in enclosed
      ? html`<img alt="Signature" src="data:image/png;base64,${enclosed.signature}" />`
      : nothing,
  ];
}

/** The dependents, each with a link: what was entered for a closed record may be found nowhere else. */
const dependentRows = (calls: readonly QueueCallInfo[]) =>
  calls.length > 0
    ? html`<p>With it:</p>
        <ul class="rows">
          ${calls.map((call) => row({ title: sayWhat(call), open: () => showChange(call) }))}
        </ul>`
    : nothing;

function technical(call: QueueCallInfo, connection: ConnectionType) {
  const session = getPMO();
  return html`<div class="sections">
    <details>
      <summary><h2>Technical details</h2></summary>
      <div class="fields">
        <dl class="facts">
          ${fact('Request ID: ', call.reqId)} ${fact('Request Type: ', nameOf(call))}
          ${fact('Request fTime: ', call.fTime)} ${fact('Request Status: ', call.reqStatus)}
          ${fact('Connection type: ', CONNECTIONS[connection])}
          ${fact('Full URL: ', mask(call.url))} ${fact('Server response: ', call.serverResponse)}
        </dl>
        ${textField({
          id: 'txtTransactionData',
          label: 'Raw data:',
          value: call.write ? mask(JSON.stringify(explain(call.write))).slice(0, LONGEST_CALL) : '',
          lines: 4,
        })}
        <h3>PMO data</h3>
        <dl class="facts">
          ${fact('username(name): ', session.username)} ${fact('id(userId): ', session.id)}
          ${fact('lprty(partyId): ', session.lprty)}
          ${SHOWN.map((name) => fact(`${name}: `, session[name]))}
        </dl>
      </div>
    </details>
  </div>`;
}

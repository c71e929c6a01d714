/** Lets the support choose another server, after five taps on the version. */
import { render } from 'lit-html';
import { config } from '../../core/session/config.ts';
import { CONST } from '../../core/constants.ts';
import { chooseEndpoint } from '../../core/session/endpoint.ts';
import { clearPMO, getPMO } from '../../core/session/session.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { afterFiveTaps } from '../five-taps.ts';
import { forgetCredentials, storedCredentials } from './credentials.ts';

const currentServer = () => `${getPMO().protocol}://${getPMO().endpoint}`;

export function bindEndpointChange(): void {
  afterFiveTaps('divVersion', CONST.TEN_SECONDS, () => {
    const { defaultEndpoint, endpoints: others } = config();
    // An answer of the old server may still be on its way.
    if (others.length === 0 || getDOM('btnLogin').hasAttribute('aria-busy')) return;
    // With the usual server among them there is a way back.
    const endpoints = [...new Set([...others, defaultEndpoint])];
    let chosen = endpoints.find((address) => address === currentServer()) ?? endpoints[0]!;
    render(
      choice({
        id: 'ddEndpointChange',
        label: 'Select endpoint',
        isLabelHidden: true,
        rows: endpoints,
        chosen,
        textOf: (address) => address,
        choose: (address) => {
          chosen = address;
        },
      }),
      getDOM('endpointChoice'),
    );
    bindEvent('btnEndpointChange', 'click', () => changeEndpoint(chosen));
    getDOM('endpointChangeDiv', HTMLDialogElement).showModal();
  });
}

/** Forgets the credentials for the old server, since they must not be sent to the new one. */
async function changeEndpoint(address: string): Promise<void> {
  if (address !== currentServer() && (await storedCredentials())) {
    await forgetCredentials();
    getDOM('txtUser', HTMLInputElement).value = '';
    getDOM('txtPassword', HTMLInputElement).value = '';
  }
  clearPMO();
  await chooseEndpoint(address);
}

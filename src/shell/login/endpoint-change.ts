/** Points the client at another of the maker's servers. Only the support knows how to get here. */
import { config } from '../../core/session/config.ts';
import { CONST } from '../../core/constants.ts';
import { chooseEndpoint } from '../../core/session/endpoint.ts';
import { clearPMO, getPMO } from '../../core/session/session.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { getDropdownVal, populateDropdown } from '../../kit/controls/dropdowns.ts';
import { afterFiveTaps } from '../five-taps.ts';
import { forgetCredentials, storedCredentials } from './credentials.ts';

const currentServer = () => `${getPMO().protocol}://${getPMO().endpoint}`;

export function bindEndpointChange(): void {
  afterFiveTaps('divVersion', CONST.TEN_SECONDS, () => {
    const { endpoints } = config();
    // An answer of the old server may still be on its way.
    if (endpoints.length === 0 || getDOM('btnLogin').hasAttribute('aria-busy')) return;
    populateDropdown({
      src: 'ddEndpointChange',
      elements: endpoints.map((address) => ({ id: address, name: address })),
      defaultValue: currentServer(),
    });
    getDOM('endpointChangeDiv', HTMLDialogElement).showModal();
  });
  bindEvent('btnEndpointChange', 'click', async () => {
    await changeEndpoint(String(getDropdownVal('ddEndpointChange')));
  });
}

/** What opened the old server must not be tried at the new one. */
async function changeEndpoint(address: string): Promise<void> {
  if (address !== currentServer() && (await storedCredentials())) {
    await forgetCredentials();
    getDOM('txtUser', HTMLInputElement).value = '';
    getDOM('txtPassword', HTMLInputElement).value = '';
  }
  clearPMO();
  await chooseEndpoint(address);
}

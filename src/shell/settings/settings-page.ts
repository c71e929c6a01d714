/** What the user sets for this device, and what helps the support. */
import { buildDate, CONST, VERSION } from '../../core/constants.ts';
import { generateErrorLogAndSendbyEmail } from '../../core/queue/support-mail.ts';
import { getPMO } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { bindEvent, getDOM, show } from '../../kit/controls/binding.ts';
import { getDropdownVal, populateDropdown } from '../../kit/controls/dropdowns.ts';
import { transition } from '../../kit/pages.ts';
import { afterFiveTaps } from '../five-taps.ts';
import markup from './settings-page.html?raw';
import { CAMERA, DOWNLOADS, readSettings, saveSetting, SWITCHES } from './settings.ts';
import { chooseSyncMode } from './sync-mode.ts';
import './settings-page.css';

export { markup };

/** The user who has found the way to the queue; it stays open to them. */
let developer = '';

const box = (id: string) => getDOM(id, HTMLInputElement);

export function pageSettingsLoaded(): void {
  for (const id of ['ddPhotoDownload', 'ddCameraSettings'] as const) {
    bindEvent(id, 'change', () => saveSetting(id, String(getDropdownVal(id))));
  }
  for (const id of SWITCHES) {
    bindEvent(id, 'change', async () => {
      await saveSetting(id, String(box(id).checked));
      if (id === 'chkDebugging') showQueueButton(box(id).checked);
    });
  }
  bindEvent('chkSyncMode', 'change', () =>
    chooseSyncMode(box('chkSyncMode').checked ? 'ON-DEMAND' : 'AUTO'),
  );
  afterFiveTaps('btnSettingsHeader', CONST.FIVE_SECONDS, () => showQueueButton(true));
  bindEvent('btnQueueList', 'click', () => transition('pageActivities'));
  bindEvent('btnSendLog', 'click', generateErrorLogAndSendbyEmail);
}

export async function pageSettingsShown(): Promise<void> {
  const { syncMode, protocol, endpoint, privacyPolicyLink } = getPMO();
  box('chkSyncMode').checked = syncMode === 'ON-DEMAND';
  getDOM('divBuildEndpointVersion').textContent =
    `${STRINGS.ENDPOINT}${protocol}://${endpoint}\nv.${VERSION}${STRINGS.BUILT_ON}${buildDate}`;
  const link = getDOM('privacyPolicyLink', HTMLAnchorElement);
  link.hidden = !/^https?:\/\//i.test(privacyPolicyLink);
  link.href = link.hidden ? '' : privacyPolicyLink;

  const settings = await readSettings();
  const { ddPhotoDownload, ddCameraSettings } = settings;
  populateDropdown({ src: 'ddPhotoDownload', elements: DOWNLOADS, defaultValue: ddPhotoDownload });
  populateDropdown({ src: 'ddCameraSettings', elements: CAMERA, defaultValue: ddCameraSettings });
  for (const id of SWITCHES) box(id).checked = settings[id] === 'true';
  showQueueButton(settings.chkDebugging === 'true' || developer === getPMO().id);
}

function showQueueButton(isShown: boolean): void {
  developer = isShown ? getPMO().id : '';
  show('btnQueueList', isShown);
}

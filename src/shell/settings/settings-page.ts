/** What the user sets for this device, and what helps the support. */
import { render } from 'lit-html';
import { buildDate, CONST, VERSION } from '../../core/constants.ts';
import { modes } from '../../core/modes.ts';
import type { Named } from '../../core/text/decode.ts';
import { onQueue, hasStuckCalls } from '../../core/queue/queue.ts';
import { generateErrorLogAndSendbyEmail } from '../../core/queue/support-mail.ts';
import { getPMO } from '../../core/session/session.ts';
import { stay } from '../../core/session/stay.ts';
import { readSettings, SETTINGS, type Setting } from '../../core/session/settings.ts';
import { onChanged } from '../../core/store/store.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { bindEvent, getDOM, show } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { transition, type Visit } from '../../kit/pages.ts';
import { afterFiveTaps } from '../five-taps.ts';
import markup from './settings-page.html?raw';
import { CAMERA, DOWNLOADS, saveSetting, SWITCHES } from './settings.ts';
import { chooseSyncMode } from './sync-mode.ts';
import './settings-page.css';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageSettings: void;
  }
}

/** The log-in during which the user has unlocked the queue. It stays unlocked until they log out. */
let unlockedDuring: AbortSignal | undefined;

const box = (id: string) => getDOM(id, HTMLInputElement);

export function pageSettingsLoaded(): void {
  const queue = getDOM('btnQueueList');
  for (const id of SWITCHES) {
    bindSwitch(id, async (isOn) => {
      await saveSetting(id, String(isOn));
      if (id === 'chkDebugging') await unlockQueue(queue, isOn);
    });
  }
  bindSwitch('chkSyncMode', (isOn) => chooseSyncMode(isOn ? 'ON-DEMAND' : 'AUTO'));
  afterFiveTaps('btnSettingsHeader', CONST.FIVE_SECONDS, () => unlockQueue(queue, true));
  bindEvent(queue, 'click', () => transition('pageActivities'));
  bindEvent('btnSendLog', 'click', generateErrorLogAndSendbyEmail);
}

export async function pageSettingsShown({ signal }: Visit<'pageSettings'>): Promise<void> {
  const { syncMode, protocol, endpoint, privacyPolicyLink } = getPMO();
  box('chkSyncMode').checked = syncMode === 'ON-DEMAND';
  getDOM('divBuildEndpointVersion').textContent =
    `${STRINGS.ENDPOINT}${protocol}://${endpoint}\nv.${VERSION}${STRINGS.BUILT_ON}${buildDate}`;
  const link = getDOM('privacyPolicyLink', HTMLAnchorElement);
  link.hidden = !/^https?:\/\//i.test(privacyPolicyLink);
  link.href = link.hidden ? '' : privacyPolicyLink;

  const choices = getDOM('settingsChoices');
  const switches = SWITCHES.map((id) => [id, box(id)] as const);
  const queue = getDOM('btnQueueList');
  const draw = async () => {
    const settings = await readSettings();
    const setting = (id: Setting, label: string, rows: readonly Named[]) =>
      choice({
        id,
        label,
        rows,
        chosen: rows.find((row) => row.id === settings[id]),
        choose: (row) => saveSetting(id, row.id).finally(draw),
      });
    render(
      [
        setting('ddPhotoDownload', 'Download:', DOWNLOADS),
        setting('ddCameraSettings', 'Camera Settings:', CAMERA),
      ],
      choices,
    );
    for (const [id, control] of switches) control.checked = settings[id] === 'true';
  };
  onChanged((keys, elsewhere) => {
    if (elsewhere && SETTINGS.some((id) => keys.includes(id))) void draw();
  }, signal);
  await draw();
  if (signal.aborted) return;
  onQueue(() => void offerQueue(queue), signal);
  await offerQueue(queue);
}

/** If the setting can't be stored, the switch goes back. */
function bindSwitch(id: string, save: (isOn: boolean) => Promise<void>): void {
  bindEvent(id, 'change', async () => {
    const control = box(id);
    const { checked } = control;
    try {
      await save(checked);
    } catch (error) {
      control.checked = !checked;
      throw error;
    }
  });
}

function unlockQueue(button: HTMLElement, isUnlocked: boolean): Promise<void> {
  unlockedDuring = isUnlocked ? stay() : undefined;
  return offerQueue(button);
}

/** All other users see the button only while the queue has calls that are stuck. */
async function offerQueue(button: HTMLElement): Promise<void> {
  show(button, modes.chkDebugging || unlockedDuring === stay() || (await hasStuckCalls()));
}

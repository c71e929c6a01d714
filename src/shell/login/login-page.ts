/** The log-in page, with the ways to reach the support. */
import { html, render } from 'lit-html';
import { nalert } from '../../kit/dialogs.ts';
import { config } from '../../core/session/config.ts';
import { VERSION } from '../../core/constants.ts';
import { getKV, setKV } from '../../core/store/store.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { device } from '../../device/bridge.ts';
import { bindEvent, busy, getDOM, show } from '../../kit/controls/binding.ts';
import { showFault } from '../../kit/controls/fault.ts';
import { icon } from '../../kit/views/icons.ts';
import { storedCredentials } from './credentials.ts';
import { bindEndpointChange } from './endpoint-change.ts';
import markup from './login-page.html?raw';
import { explain, logIn } from './login.ts';
import './login-page.css';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageLogin: void;
  }
}

export function pageLoginLoaded(): void {
  const { supportPhone, supportEmail } = config();
  render(html`${icon('lock')}LOGIN`, getDOM('h2login'));
  show('divHelp', !!(supportPhone || supportEmail));
  setLink('lnkSupportPhone', 'tel:', supportPhone);
  setLink('lnkSupportEmail', 'mailto:', supportEmail);
  getDOM('divVersion').textContent = `Version: ${VERSION}`;
  bindEndpointChange();
  getDOM('loginbody2').addEventListener('submit', (event) => {
    event.preventDefault();
    void busy('btnLogin', attemptLogin);
  });
  bindEvent('txtUser', 'keydown', (event) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    getDOM('txtPassword').focus();
  });
}

/**
 * Fills in the stored credentials, which last until the log-out: after a failed load, one tap tries again.
 */
export async function pageLoginShown(): Promise<void> {
  const { user, password } = fields();
  user.value = '';
  password.value = '';
  void remindOfUpdates();
  const kept = await storedCredentials();
  if (!kept || user.value || password.value) return;
  user.value = kept.user;
  password.value = kept.password;
}

const fields = () => ({
  user: getDOM('txtUser', HTMLInputElement),
  password: getDOM('txtPassword', HTMLInputElement),
});

async function attemptLogin(): Promise<void> {
  const { user, password } = fields();
  const typed = { user: user.value, password: password.value };
  if (!typed.user || !typed.password) {
    const field = typed.user ? 'txtPassword' : 'txtUser';
    return showFault({ text: 'Please enter a username and password', field });
  }
  // Another name that is typed while the server is asked would not be the one that gets in.
  user.readOnly = password.readOnly = true;
  try {
    await logIn(typed, (isFlushing) => show('flushingOldUser', isFlushing));
  } catch (error) {
    await nalert(await explain(error, typed));
  } finally {
    user.readOnly = password.readOnly = false;
  }
}

/** Shown once, and only if an app store updates the client. */
async function remindOfUpdates(): Promise<void> {
  const { platform, fromStore } = await device.phone.facts();
  if (platform !== 'android' || !fromStore || (await getKV('isAutoUpdatesShown'))) return;
  if (await tryStore(setKV('isAutoUpdatesShown', true))) await nalert(STRINGS.AUTO_UPD);
}

function setLink(id: string, scheme: string, address: string): void {
  const link = getDOM(id, HTMLAnchorElement);
  link.hidden = !address;
  link.href = scheme + address;
  link.textContent = address;
}

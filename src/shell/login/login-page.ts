/** The first page that a user ever sees. */
import { html, render } from 'lit-html';
import { nalert } from '../../core/alerts.ts';
import { config } from '../../core/config.ts';
import { VERSION } from '../../core/constants.ts';
import { bindEvent, busy, getDOM, show } from '../../kit/controls/binding.ts';
import { icon } from '../../kit/views/icons.ts';
import { storedCredentials } from './credentials.ts';
import { bindEndpointChange } from './endpoint-change.ts';
import { explain, logIn } from './login.ts';
import markup from './login-page.html?raw';
import './login-page.css';

export { markup };

export function pageLoginLoaded(): void {
  const { supportPhone, supportEmail } = config();
  render(html`${icon('lock')}LOGIN`, getDOM('h2login'));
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

/** The fields hold the last login until it ends: after a load that failed one tap is enough. */
export async function pageLoginShown(): Promise<void> {
  const kept = await storedCredentials();
  getDOM('txtUser', HTMLInputElement).value = kept?.user ?? '';
  getDOM('txtPassword', HTMLInputElement).value = kept?.password ?? '';
}

async function attemptLogin(): Promise<void> {
  const typed = {
    user: getDOM('txtUser', HTMLInputElement).value,
    password: getDOM('txtPassword', HTMLInputElement).value,
  };
  if (!typed.user || !typed.password) return nalert('Please enter a username and password');
  try {
    await logIn(typed, (isFlushing) => show('flushingOldUser', isFlushing));
  } catch (error) {
    await nalert(await explain(error, typed));
  }
}

function setLink(id: string, scheme: string, address: string): void {
  const link = getDOM(id, HTMLAnchorElement);
  link.hidden = !address;
  link.href = scheme + address;
  link.textContent = address;
}

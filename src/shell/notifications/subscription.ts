/**
 * Keeps the subscription to notifications, from the log-in to the log-out. The server learns it with each
 * log-in request. If it changes in between, the client logs in again in the background. All windows share the
 * subscription.
 */
import { html, nothing } from 'lit-html';
import { Listeners } from '../../core/listeners.ts';
import { logError } from '../../core/errors.ts';
import { config } from '../../core/session/config.ts';
import { nalert } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { device } from '../../device/bridge.ts';
import { tap } from '../../kit/controls/binding.ts';
import { onForeground } from '../../kit/foreground.ts';
import { say } from '../../kit/news.ts';

/** The subscription that the server has got last. */
let deviceId = '';
const renewed = new Listeners();
/** Resolves once the last user's subscription has ended. */
let ended: Promise<void> = Promise.resolve();

/** For a log-in request that is about to be sent. */
export async function readDeviceId(): Promise<string> {
  deviceId = await device.push.subscription();
  return deviceId;
}

/** Keeps the server informed until the signal ends; `logIn` answers whether it has let the user in. */
export function keepSubscribed(signal: AbortSignal, logIn: () => Promise<boolean>): void {
  async function informServer(): Promise<void> {
    const isNew = async () => (await device.push.subscription()) !== deviceId;
    // `logIn` may have joined a request that was sent with the old subscription.
    if ((await isNew()) && (await logIn()) && (await isNew())) await logIn();
  }
  renewed.add(() => void informServer(), signal);
  void ended.then(renew);
  // The user may have allowed notifications in the phone's settings.
  onForeground(() => void renew(), signal);
}

/**
 * Ends the last user's subscription. Only the window where they log out does that, or where the next user logs
 * in. Others may have been frozen since, and would end the next user's.
 */
export function endSubscription(): void {
  ended = device.push.unsubscribe().catch(logError);
}

/** Chromium refuses to persist the stored data until notifications are allowed. */
const persistData = () => void device.storage.persist();

/** True at first, since each start asks to persist the data anyway. */
let wereAllowed = true;

/** Subscribes again, since browsers end subscriptions and operators change the key. */
async function renew(): Promise<void> {
  const { pushKey } = config();
  if (!pushKey) return;
  const areAllowed = (await device.push.permission()) === 'granted';
  if (areAllowed && !wereAllowed) persistData();
  wereAllowed = areAllowed;
  if (!areAllowed) return;
  try {
    if (await device.push.subscribe(pushKey)) renewed.emit();
  } catch {
    // Without a network the next log-in tries again.
  }
}

/**
 * Offers notifications, until the signal ends, to a user who has not said yet whether they want any. One who has
 * blocked them is told where to allow them.
 */
export async function notificationOffer(
  signal: AbortSignal,
): Promise<(redraw: () => void) => unknown> {
  const { pushKey } = config();
  let permission: NotificationPermission | undefined;
  let redraw = () => {};
  async function follow(): Promise<void> {
    const now = pushKey ? await device.push.permission() : undefined;
    if (now === permission) return;
    permission = now;
    redraw();
  }
  await follow();
  onForeground(() => void follow(), signal);

  async function turnOn(): Promise<void> {
    try {
      if (await device.push.subscribe(pushKey).finally(persistData)) {
        renewed.emit();
        say('Notifications are on');
      }
    } catch {
      await nalert('Notifications can’t be turned on just now. Vantro tries again when it starts.');
    }
    await follow();
  }

  return (draw) => {
    redraw = draw;
    if (permission === 'denied') {
      return html`<p class="card">${STRINGS.NOT_ALLOWED_NOTIFICATIONS}</p>`;
    }
    if (permission !== 'default') return nothing;
    return html`<div class="card fields" id="notificationOffer">
      <p>
        Hear at once when somebody writes to you or gives you work, even while Vantro is closed.
      </p>
      <button @click=${tap(turnOn)}>Turn On Notifications</button>
    </div>`;
  };
}

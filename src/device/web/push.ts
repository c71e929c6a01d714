/** Push messages through the browser's own service. The service worker receives and shows them. */
import type { Push, PushMessage } from '../services.ts';
import { ifAnswered } from './if-answered.ts';

/** Undefined in a browser without push messages. */
async function findManager(): Promise<PushManager | undefined> {
  const { serviceWorker } = navigator as Partial<Navigator>;
  const registration = await serviceWorker?.getRegistration();
  return 'Notification' in window ? registration?.pushManager : undefined;
}

const toText = (subscription: PushSubscription | null | undefined) =>
  subscription ? JSON.stringify(subscription) : '';

export const webPush: Push = {
  async subscription() {
    return toText(await ifAnswered(findManager().then((manager) => manager?.getSubscription())));
  },

  async permission() {
    return (await ifAnswered(findManager())) && Notification.permission;
  },

  async subscribe(key) {
    const manager = await findManager();
    if (!manager || (await Notification.requestPermission()) !== 'granted') return '';
    const existing = await manager.getSubscription();
    if (existing && isMadeWith(existing, key)) return toText(existing);
    await existing?.unsubscribe();
    const created = await manager.subscribe({ userVisibleOnly: true, applicationServerKey: key });
    return toText(created);
  },

  async unsubscribe() {
    const { serviceWorker } = navigator as Partial<Navigator>;
    const registration = await serviceWorker?.getRegistration();
    for (const shown of (await registration?.getNotifications?.()) ?? []) shown.close();
    await (await registration?.pushManager?.getSubscription())?.unsubscribe();
  },

  onMessage(listener) {
    const { serviceWorker } = navigator as Partial<Navigator>;
    serviceWorker?.addEventListener('message', ({ data }: MessageEvent<PushMessage | object>) => {
      // The worker's other messages are about updates.
      if ('wasTapped' in data) void listener(data);
    });
  },
};

function isMadeWith({ options }: PushSubscription, key: string): boolean {
  const bytes = new Uint8Array(options.applicationServerKey ?? new ArrayBuffer());
  const text = btoa(String.fromCharCode(...bytes));
  return text.replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '') === key;
}

/**
 * Shows pushed messages as notifications. A tap on one opens the client at its record. If the client is on
 * screen already, it asks the user itself.
 */
import { openPages } from './pages.ts';

declare const self: ServiceWorkerGlobalScope;

/** As the server sends it. */
interface Payload {
  readonly boType?: string;
  readonly boId?: string | number;
  readonly isClickable?: string | boolean;
  readonly message?: string;
  readonly body?: string;
}

/** Safari and all browsers on iPhones take the permission back when a push shows nothing. */
const MUST_NOTIFY = /AppleWebKit(?!.*Chrom)/.test(navigator.userAgent);

self.addEventListener('push', (event) => event.waitUntil(receive(read(event.data))));

self.addEventListener('notificationclick', (event) => {
  event.notification.close();
  event.waitUntil(open(event.notification.data as Payload));
});

/** A push that isn't JSON is shown as text, and a tap opens no record. */
function read(data: PushMessageData | null): Payload {
  try {
    return Object(data?.json()) as Payload;
  } catch {
    return { message: data?.text() ?? '', isClickable: false };
  }
}

async function receive(payload: Payload): Promise<void> {
  const front = (await openPages()).find(({ visibilityState }) => visibilityState === 'visible');
  front?.postMessage({ ...payload, wasTapped: false });
  if (front && !MUST_NOTIFY) return;
  await self.registration.showNotification('Vantro', {
    body: payload.message ?? payload.body ?? '',
    icon: 'icon-192.png',
    data: payload,
  });
}

async function open(payload: Payload): Promise<void> {
  const [page] = await openPages();
  try {
    const focused = await page?.focus();
    if (focused) return focused.postMessage({ ...payload, wasTapped: true });
  } catch {
    // The page was closed, or can't come to the front.
  }
  const { boType = '', boId = '', isClickable = true } = payload;
  const isRecord = String(isClickable) === 'true';
  const record = new URLSearchParams({ boType, boId: String(boId) });
  await self.clients.openWindow(`${self.registration.scope}${isRecord ? `?${record}` : ''}`);
}

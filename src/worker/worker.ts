/**
 * The app starts without a network. Every file of a version is kept before that version takes over,
 * and it takes over only when no page is left on the old one or the only page asks for it. That page
 * starts again when its user has a quiet moment; until then it finds the files of the old version here.
 */
import './notifications.ts';
import { addressOf, openPages } from './pages.ts';

declare const self: ServiceWorkerGlobalScope;
/** What pages tell: that they would start again now, or from which file of which version they did. */
type PageNews = 'take over' | { readonly startedFrom: string };
/** Written before this script by the build: each file of the client, and a version made from them all. */
declare const PRECACHE: { readonly version: string; readonly files: readonly string[] };

const VERSIONS = 'version-';
const FILES = VERSIONS + PRECACHE.version;
/** Outside the versions: an operator changes the settings without a build. */
const SETTINGS = 'settings';
/** How long a start waits for fresh settings while older ones are at hand, in milliseconds. */
const PATIENCE = 300;

const inScope = (path: string) => new URL(path, self.registration.scope).href;
const addresses = new Set(PRECACHE.files.map(inScope));
const PAGE = inScope('./');
/** Their names change with their content, so what another version has kept is still right. */
const isHashed = (address: string) => address.startsWith(inScope('assets/'));

self.addEventListener('install', (event) => {
  event.waitUntil(Promise.all([keepFiles(), fetchSettings().catch(() => undefined)]));
});

self.addEventListener('activate', (event) => event.waitUntil(self.clients.claim()));

self.addEventListener('message', (event) => {
  const { data } = event as { data: PageNews };
  if (data === 'take over') event.waitUntil(takeOver());
  else if (addresses.has(data.startedFrom)) event.waitUntil(dropOtherVersions());
});

self.addEventListener('fetch', (event) => {
  if (event.request.method !== 'GET') return;
  const address = addressOf(event.request.url);
  if (addresses.has(address) || isHashed(address)) event.respondWith(keptFile(address));
  if (address === PAGE) event.waitUntil(renewPage().catch(() => undefined));
  if (address === inScope('config.json')) event.respondWith(settings(event));
});

async function keepFiles(): Promise<void> {
  const files = await caches.open(FILES);
  const missing: Request[] = [];
  for (const address of addresses) {
    const kept = isHashed(address) ? await caches.match(address) : undefined;
    if (kept) await files.put(address, kept);
    else missing.push(new Request(address, { cache: isHashed(address) ? 'default' : 'no-cache' }));
  }
  await files.addAll(missing);
}

async function keptFile(address: string): Promise<Response> {
  const files = await caches.open(FILES);
  return (await files.match(address)) ?? (await caches.match(address)) ?? fetch(address);
}

/**
 * The page brings its security policy along, which an operator changes without a new version. At the
 * next start the new one is in force.
 */
async function renewPage(): Promise<void> {
  const files = await caches.open(FILES);
  const kept = await files.match(PAGE);
  const fresh = await fetch(PAGE, { cache: 'no-cache' });
  // Any other text is another version, or the log-in page of a public network.
  const isSame = (await fresh.clone().text()) === (await kept?.text());
  if (isSame) await files.put(PAGE, fresh);
}

/** Once a page runs on this version, and none needs the files of another. */
async function dropOtherVersions(): Promise<void> {
  const names = await caches.keys();
  const { installing, waiting } = self.registration;
  if (installing || waiting || !(await isOnlyPage())) return;
  const others = names.filter((name) => name.startsWith(VERSIONS) && name !== FILES);
  await Promise.all(others.map((name) => caches.delete(name)));
}

/** Another open page may hold what its user typed, and would run beside a newer one. */
async function takeOver(): Promise<void> {
  if (await isOnlyPage()) await self.skipWaiting();
}

async function isOnlyPage(): Promise<boolean> {
  return (await openPages()).length === 1;
}

/** The settings as they are now, or the last copy when the network is gone or slow. */
async function settings(event: FetchEvent): Promise<Response> {
  const fresh = fetchSettings();
  event.waitUntil(fresh.catch(() => undefined));
  const kept = await caches.match(inScope('config.json'), { cacheName: SETTINGS });
  if (!kept) return fresh;
  const late = new Promise<Response>((resolve) => setTimeout(resolve, PATIENCE, kept));
  return Promise.race([fresh.catch(() => kept), late]);
}

async function fetchSettings(): Promise<Response> {
  const response = await fetch(inScope('config.json'), { cache: 'no-cache' });
  // The log-in page of a public network answers too; only JSON replaces the last copy.
  await response.clone().json();
  const cache = await caches.open(SETTINGS);
  await cache.put(inScope('config.json'), response.clone());
  return response;
}

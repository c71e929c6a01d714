/**
 * The service worker, with which the client starts without a network. It stores every file of a version
 * before that version takes over. That happens once no page uses the old version, or all pages are idle. Each
 * page then loads the new version when its user is idle, and gets the old files until then.
 */
// Comes first: it fails in a browser that is too old for this version.
import '../../public/requirements.js';
import './notifications.ts';
import { addressOf, areIdle, openPages, report } from './pages.ts';

declare const self: ServiceWorkerGlobalScope;
/** Messages from a page: the new version may take over, or the page has started from this script. */
type PageMessage = 'take over' | { readonly startedFrom: string };
/** Written before this script by the build. */
declare const PRECACHE: {
  /** Changes with anything in the build. */
  readonly version: string;
  /** The client's files, each with the digest of its content. */
  readonly files: Readonly<Record<string, string>>;
  /** The files that the page names. */
  readonly named: readonly string[];
};

const inScope = (path: string) => new URL(path, self.registration.scope).href;
const PAGE = inScope('./');
const CONFIG = inScope('config.json');
const digests = new Map(
  Object.entries(PRECACHE.files).map(([path, digest]) => [inScope(path), digest]),
);
/** Scripts, styles and the like. Their names change with their content. */
const isHashed = (address: string) => address.startsWith(inScope('assets/'));
/** Icons and the manifest: without them the client starts all the same. */
const isOrnament = (address: string) => /\.(png|svg|webmanifest)$/.test(address);

/** The names of the caches contain the folder, since a host may serve a client in several folders. */
const VERSIONS = `${new URL(PAGE).pathname} version-`;
const FILES = VERSIONS + PRECACHE.version;
/** Not part of a version, since an operator changes the settings without a build. */
const SETTINGS = 'settings';
/** How long a start waits for fresh settings while older ones are at hand, in milliseconds. */
const PATIENCE = 300;

self.addEventListener('install', (event) => {
  event.waitUntil(Promise.all([keepFiles(), renewSettings().catch(() => undefined)]));
});

self.addEventListener('activate', (event) => event.waitUntil(self.clients.claim()));

self.addEventListener('message', (event) => {
  const { data, source } = event as { data: PageMessage; source: Client };
  if (data === 'take over') event.waitUntil(takeOver(source));
  else if (digests.has(data.startedFrom)) event.waitUntil(dropOtherVersions());
});

self.addEventListener('fetch', (event) => {
  if (event.request.method !== 'GET') return;
  const address = addressOf(event.request.url);
  if (address === PAGE || digests.has(address) || isHashed(address)) {
    event.respondWith(keptFile(address));
  }
  if (address === PAGE) event.waitUntil(renewPage().catch(() => undefined));
  if (address === CONFIG) event.respondWith(settings(event));
});

/**
 * Stores all files of this version. Fails if the server lacks one, such as while a release is being copied;
 * the next start tries again.
 */
async function keepFiles(): Promise<void> {
  const files = await openSound(FILES);
  const missing: string[] = [];
  const keep = async (address: string, file: Response | undefined) => {
    if (file) await files.put(address, file);
    else missing.push(address);
  };
  const keepFile = async (address: string) => {
    // An earlier attempt may have stored it already.
    if (await isWhole(await files.match(address), address)) return;
    await keep(address, await findWhole(address));
  };
  await Promise.all([...digests.keys()].map(keepFile));
  // Comes last: without a network it throws, so that no file is reported as missing on the server.
  await keep(PAGE, await findPage());
  if (missing.length > 0) await report(`The server has no whole ${missing.join(', ')}`);
  const canStart = missing.every(isOrnament);
  // The old version may just have deleted this cache, which an earlier attempt had begun.
  if (!canStart || !(await caches.has(FILES))) throw new Error('This version is not whole');
}

/** A power cut can damage a cache for good: then it is begun anew. */
async function openSound(name: string): Promise<Cache> {
  const cache = await caches.open(name);
  try {
    await cache.match(PAGE);
    return cache;
  } catch {
    await caches.delete(name);
    return caches.open(name);
  }
}

/** The file with the content that belongs to this version. */
async function findWhole(address: string): Promise<Response | undefined> {
  const sources = [
    () => caches.match(address),
    () => fetch(address, { cache: 'no-cache' }),
    // A server that compares only dates may confirm an outdated file in the browser's cache.
    () => fetch(address, { cache: 'reload' }),
  ];
  for (const find of sources) {
    // The connection may fail for a single file.
    const file = await find().catch(() => undefined);
    if (await isWhole(file?.clone(), address)) return file;
  }
  return undefined;
}

async function isWhole(file: Response | undefined, address: string): Promise<boolean> {
  const content = await file?.arrayBuffer().catch(() => undefined);
  if (!content) return false;
  const digest = await crypto.subtle.digest('SHA-256', content);
  return btoa(String.fromCharCode(...new Uint8Array(digest))) === digests.get(address);
}

async function keptFile(address: string): Promise<Response> {
  const find = (cacheName?: string) =>
    caches.match(address, { ...(cacheName && { cacheName }) }).catch(() => undefined);
  return (await find(FILES)) ?? (await find()) ?? fetchLost(address);
}

/** For a file that the phone has lost. It is kept again, or the next start would need a network, too. */
async function fetchLost(address: string): Promise<Response> {
  const file = await fetch(address);
  const copy = file.clone();
  const keep = async () => (await openSound(FILES)).put(address, copy);
  // There may be no room for it.
  if (await isWhole(file.clone(), address)) await keep().catch(() => undefined);
  return file;
}

/**
 * Fetches the page again, since it comes with the security policy, which an operator changes without a new
 * version. The new policy applies from the next start on.
 */
async function renewPage(): Promise<void> {
  const page = await findPage();
  const files = await openSound(FILES);
  if (page) await files.put(PAGE, page);
}

/** The page as the server has it now; undefined if it belongs to another version. */
async function findPage(): Promise<Response | undefined> {
  const page = await fetch(PAGE, { cache: 'no-cache' });
  const text = await page.text();
  // Some hosts add to the page, so only its file names are compared. If they differ, it is another version,
  // or the log-in page of a public network.
  if (!PRECACHE.named.every((path) => text.includes(path))) return undefined;
  // A new response, since browsers refuse to start a page from a redirected one.
  return new Response(text, page);
}

/** Deletes the other versions' files, unless other pages are open that may need them. */
async function dropOtherVersions(): Promise<void> {
  if ((await openPages()).length !== 1) return;
  for (const name of await caches.keys()) {
    // A newer version may have begun to install, and uses what an earlier attempt has stored.
    const { installing, waiting } = self.registration;
    if (installing || waiting) return;
    if (name.startsWith(VERSIONS) && name !== FILES) await caches.delete(name);
  }
}

/**
 * Takes over if all other pages are idle. A busy page may have unsaved input, and would run beside a newer
 * one.
 */
async function takeOver(asking: Client): Promise<void> {
  const others = (await openPages()).filter(({ id }) => id !== asking.id);
  if (await areIdle(others)) await self.skipWaiting();
}

/** The settings as they are now, or the last copy when the network is gone or slow. */
async function settings(event: FetchEvent): Promise<Response> {
  const fresh = renewSettings();
  event.waitUntil(fresh.catch(() => undefined));
  const kept = await keptSettings();
  if (!kept) return fresh;
  const late = new Promise<Response>((resolve) => setTimeout(resolve, PATIENCE, kept));
  return Promise.race([fresh.catch(() => kept), late]);
}

/** Also stores that the server has no settings, or each start would wait for them. */
async function renewSettings(): Promise<Response> {
  const fresh = await fetch(CONFIG, { cache: 'no-cache' });
  const kept = await keptSettings();
  // An error page, or the log-in page of a public network, must not replace them.
  if (kept && !(await areSettings(fresh.clone()))) return kept;
  const cache = await openSound(SETTINGS);
  await cache.put(CONFIG, fresh.clone());
  return fresh;
}

function keptSettings(): Promise<Response | undefined> {
  return caches.match(CONFIG, { cacheName: SETTINGS }).catch(() => undefined);
}

async function areSettings(answer: Response): Promise<boolean> {
  const isJSON = answer.json().then(
    () => true,
    () => false,
  );
  return answer.status === 200 && isJSON;
}

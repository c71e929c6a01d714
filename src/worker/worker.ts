/**
 * The app starts without a network. Every file of a version is kept before that version takes over,
 * and it takes over only when no page is left on the old one or all pages are idle. Each page starts again
 * when its user has a quiet moment; until then it finds the files of the old version here.
 */
import './notifications.ts';
import { addressOf, isIdle, openPages, report } from './pages.ts';

declare const self: ServiceWorkerGlobalScope;
/** What pages tell: that they would start again now, or from which file of which version they did. */
type PageNews = 'take over' | { readonly startedFrom: string };
/** Written before this script by the build. */
declare const PRECACHE: {
  /** Made from all that follows. */
  readonly version: string;
  /** The client's files, each with the digest of its content. */
  readonly files: Readonly<Record<string, string>>;
  /** Those that its page names. */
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

/** Clients in other folders of the host keep theirs beside them. */
const VERSIONS = `${new URL(PAGE).pathname} version-`;
const FILES = VERSIONS + PRECACHE.version;
/** Outside the versions: an operator changes the settings without a build. */
const SETTINGS = 'settings';
/** How long a start waits for fresh settings while older ones are at hand, in milliseconds. */
const PATIENCE = 300;

self.addEventListener('install', (event) => {
  event.waitUntil(Promise.all([keepFiles(), renewSettings().catch(() => undefined)]));
});

self.addEventListener('activate', (event) => event.waitUntil(self.clients.claim()));

self.addEventListener('message', (event) => {
  const { data, source } = event as { data: PageNews; source: Client };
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

/** Fails where the server lacks one, as while a release is being copied there; the next start tries again. */
async function keepFiles(): Promise<void> {
  const files = await caches.open(FILES);
  const lacking: string[] = [];
  const keep = async (address: string, file: Response | undefined) => {
    if (file) await files.put(address, file);
    else lacking.push(address);
  };
  const keepFile = async (address: string) => {
    // An earlier try may have come so far.
    if (await isWhole(await files.match(address), address)) return;
    await keep(address, await findWhole(address));
  };
  await Promise.all([...digests.keys()].map(keepFile));
  // Comes last: without a network it fails, and then it isn't the server that lacks something.
  await keep(PAGE, await findPage());
  if (lacking.length > 0) await report(`The server has no whole ${lacking.join(', ')}`);
  const canStart = lacking.every(isOrnament);
  // The version before this one may just have cleared away what an earlier try had left.
  if (!canStart || !(await caches.has(FILES))) throw new Error('This version is not whole');
}

/** The file with the content that belongs to this version. */
async function findWhole(address: string): Promise<Response | undefined> {
  const sources = [
    () => caches.match(address),
    () => fetch(address, { cache: 'no-cache' }),
    // A server that goes by the time alone may call the browser's wrong copy the newest.
    () => fetch(address, { cache: 'reload' }),
  ];
  for (const find of sources) {
    // The connection may break off for one file alone.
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
  const files = await caches.open(FILES);
  return (await files.match(address)) ?? (await caches.match(address)) ?? fetch(address);
}

/**
 * The page brings its security policy along, which an operator changes without a new version. At the
 * next start the new one is in force.
 */
async function renewPage(): Promise<void> {
  const page = await findPage();
  const files = await caches.open(FILES);
  if (page) await files.put(PAGE, page);
}

/** As the server has it now, if it is this version's. */
async function findPage(): Promise<Response | undefined> {
  const page = await fetch(PAGE, { cache: 'no-cache' });
  const text = await page.text();
  // Some hosts add to it. What names other files is another version, or the log-in page of a public network.
  if (!PRECACHE.named.every((path) => text.includes(path))) return undefined;
  // Made anew, since no page starts from an answer that was redirected.
  return new Response(text, page);
}

/** Once a page runs on this version, and none needs the files of another. */
async function dropOtherVersions(): Promise<void> {
  if ((await openPages()).length !== 1) return;
  for (const name of await caches.keys()) {
    const isOther = name.startsWith(VERSIONS) ? name !== FILES : await isOurEarlier(name);
    // One can come at any moment, and goes on with what an earlier try has left.
    const { installing, waiting } = self.registration;
    if (installing || waiting) return;
    if (isOther) await caches.delete(name);
  }
}

/** Names didn't tell the folder once, and clients in two of them could share a cache. */
async function isOurEarlier(name: string): Promise<boolean> {
  if (!name.startsWith('version-')) return false;
  const files = await (await caches.open(name)).keys();
  const isOurs = ({ url }: Request) => isHashed(url) || new URL('./', url).href === PAGE;
  return files.length > 0 && files.every(isOurs);
}

/** A page that isn't idle may hold what its user typed, and would run beside a newer one. */
async function takeOver(asking: Client): Promise<void> {
  const others = (await openPages()).filter(({ id }) => id !== asking.id);
  const answers = await Promise.all(others.map(isIdle));
  if (answers.every(Boolean)) await self.skipWaiting();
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

/** That a server has none is kept, too, or each start would wait for them. */
async function renewSettings(): Promise<Response> {
  const fresh = await fetch(CONFIG, { cache: 'no-cache' });
  const kept = await keptSettings();
  // A server in trouble answers too, and so does the log-in page of a public network.
  if (kept && !(await areSettings(fresh.clone()))) return kept;
  const cache = await caches.open(SETTINGS);
  await cache.put(CONFIG, fresh.clone());
  return fresh;
}

function keptSettings(): Promise<Response | undefined> {
  return caches.match(CONFIG, { cacheName: SETTINGS });
}

async function areSettings(answer: Response): Promise<boolean> {
  const isJSON = answer.json().then(
    () => true,
    () => false,
  );
  return answer.status === 200 && isJSON;
}

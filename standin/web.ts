/**
 * One address for the client and its organization: the built client with the headers that every
 * web server must send with it, or its sources with live reload.
 */
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname, join } from 'node:path';
import type { Organization } from './organization.ts';

export type Client = (request: IncomingMessage, response: ServerResponse) => Promise<void>;

export interface Site {
  readonly address: string;
  readonly port: number;
  /** Ends every connection at once, like a server that goes down. */
  close(): void;
}

const TYPES: Readonly<Record<string, string>> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
  '.webmanifest': 'application/manifest+json',
};

/** Port 0 takes a free one. */
export async function openSite(
  organization: Organization,
  client: Client,
  port = 0,
  server: Server = createServer(),
): Promise<Site> {
  server.on('request', (request, response) => {
    const isCall = request.url?.startsWith('/zadader/servlet/');
    const answered = isCall ? organization.handle(request, response) : client(request, response);
    answered.catch((error: unknown) => {
      console.error(error);
      response.destroy();
    });
  });
  server.listen(port);
  await once(server, 'listening');
  const { port: taken } = server.address() as AddressInfo;
  return {
    address: `http://localhost:${taken}`,
    port: taken,
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
}

/** Serves the folder that the build has written. */
export function builtClient(folder: string): Client {
  return async (request, response) => {
    // Joined to the root, so that no path leads out of the folder. Requests may also name a whole address.
    const path = join('/', request.url!.replace(/\?.*/, '').replace(/\/$/, '/index.html'));
    const body = await readFile(join(folder, path)).catch(() => undefined);
    if (!body) {
      response.writeHead(404).end('Not found');
      return;
    }
    response
      .writeHead(200, {
        'Content-Type': TYPES[extname(path)] ?? 'application/octet-stream',
        'Content-Security-Policy': contentSecurityPolicy(await scriptHosts(folder)),
        'X-Content-Type-Options': 'nosniff',
        // The build names these by their content.
        'Cache-Control': path.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
      })
      .end(body);
  };
}

/** The same client with other settings. */
export function configured(client: Client, settings: object): Client {
  return async (request, response) => {
    if (request.url !== '/config.json') return client(request, response);
    const own = JSON.parse(await readFile('public/config.sample.json', 'utf8')) as object;
    response
      .writeHead(200, { 'Content-Type': TYPES['.json'], 'Cache-Control': 'no-cache' })
      .end(JSON.stringify({ ...own, ...settings }));
  };
}

/** Serves the sources through Vite, which reloads the page over the same server when one changes. */
export async function liveClient(server: Server): Promise<Client> {
  const { createServer } = await import('vite');
  const vite = await createServer({
    server: {
      middlewareMode: { server },
      hmr: { server },
      headers: {
        // Live reload puts styles into the page.
        'Content-Security-Policy': `${contentSecurityPolicy()}; style-src 'self' 'unsafe-inline'`,
      },
    },
  });
  return async (request, response) => {
    if (request.url !== '/sw.js') return vite.middlewares(request, response);
    response.writeHead(200, { 'Content-Type': 'text/javascript' }).end(LEAVE);
  };
}

/** Removes the service worker of a build that was open at this address before, and would still be shown. */
const LEAVE = `
  self.addEventListener('install', () => self.skipWaiting());
  self.addEventListener('activate', async () => {
    await self.registration.unregister();
    for (const page of await self.clients.matchAll({ type: 'window' })) page.navigate(page.url);
  });
`;

/** Calls and pictures go to whatever server the user logs in to, in tests one on this machine. */
const ANY_SERVER = 'https: http://localhost:* http://127.0.0.1:*';

export function contentSecurityPolicy(hosts: readonly string[] = []): string {
  return [
    "default-src 'self'",
    ["script-src 'self' 'wasm-unsafe-eval'", ...hosts].join(' '),
    `connect-src 'self' ${ANY_SERVER}`,
    `img-src 'self' blob: data: ${ANY_SERVER}`,
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'self'",
    "frame-ancestors 'none'",
    "require-trusted-types-for 'script'",
    'trusted-types lit-html markup worker remote',
  ].join('; ');
}

/** Where the scripts come from that the deployment's settings name. */
async function scriptHosts(folder: string): Promise<string[]> {
  const settings = await readFile(join(folder, 'config.json'), 'utf8').catch(() => '{}');
  const { analytics, remoteConsole } = JSON.parse(settings) as Record<string, { script?: string }>;
  return [analytics?.script, remoteConsole?.script]
    .filter((script) => !!script)
    .map((script) => new URL(script!).origin);
}

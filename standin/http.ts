/**
 * What a request asks, wherever its parameters stand: in the query, a form body or a multipart form,
 * each written with `%XX` or `%uXXXX` for one character and with `+` for a blank.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { buffer } from 'node:stream/consumers';

export interface Call {
  /** A log-in is known by its path, a log-out by `logout`, all else by `subTT`. */
  readonly name: string;
  readonly isWrite: boolean;
  readonly host: string;
  readonly protocol: string;
  readonly token: string;
  readonly parameters: URLSearchParams;
  readonly files: readonly Upload[];
}

export interface Upload {
  readonly field: string;
  readonly filename: string;
  readonly type: string;
  readonly bytes: Uint8Array<ArrayBuffer>;
}

const ALLOWED_HEADERS = 'X-QOR-AppId, QTOK, content-type';

function decode(text: string): string {
  return text
    .replaceAll('+', ' ')
    .replace(/%u([0-9a-f]{4})|%([0-9a-f]{2})/gi, (_, wide?: string, narrow?: string) =>
      String.fromCharCode(Number.parseInt(wide ?? narrow ?? '', 16)),
    );
}

function readPairs(text: string): [string, string][] {
  return text
    .split('&')
    .filter((pair) => pair !== '')
    .map((pair) => {
      const cut = pair.indexOf('=');
      return cut < 0
        ? [decode(pair), '']
        : [decode(pair.slice(0, cut)), decode(pair.slice(cut + 1))];
    });
}

export function callForFile(path: string): Call {
  return {
    name: 'file',
    isWrite: false,
    host: '',
    protocol: '',
    token: '',
    parameters: new URLSearchParams({ path }),
    files: [],
  };
}

export async function readCall(request: IncomingMessage): Promise<Call> {
  const [path = '', query = ''] = (request.url ?? '').split(/\?(.*)/s);
  const pairs = readPairs(query);
  const files: Upload[] = [];
  const body = await buffer(request);
  const type = request.headers['content-type'] ?? '';
  if (type.startsWith('multipart/form-data')) {
    const form = await new Response(new Uint8Array(body), {
      headers: { 'content-type': type },
    }).formData();
    for (const [name, value] of form) {
      if (typeof value === 'string') pairs.push([name, value]);
      else {
        const bytes = new Uint8Array(await value.arrayBuffer());
        files.push({ field: name, filename: value.name, type: value.type, bytes });
      }
    }
  } else pairs.push(...readPairs(body.toString('latin1')));
  const parameters = new URLSearchParams(pairs);
  const isLogin = path.endsWith('/login');
  const isLogout = parameters.has('logout');
  return {
    name: isLogin ? 'login' : isLogout ? 'logout' : (parameters.get('subTT') ?? ''),
    isWrite: isLogout || parameters.has('fsbmt'),
    host: request.headers.host ?? '',
    protocol: String(request.headers['x-forwarded-proto'] ?? 'http'),
    token: String(request.headers['qtok'] ?? ''),
    parameters,
    files,
  };
}

/** The client may be served from another origin, so every answer, a preflight's too, allows it. */
export function allowOrigins(request: IncomingMessage, response: ServerResponse): void {
  response.setHeader('Access-Control-Allow-Origin', request.headers.origin ?? '*');
  response.setHeader('Access-Control-Allow-Headers', ALLOWED_HEADERS);
  response.setHeader('Access-Control-Allow-Methods', 'GET, POST');
  response.setHeader('Access-Control-Max-Age', '86400');
  response.setHeader('Vary', 'Origin');
}

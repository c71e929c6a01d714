/**
 * What a request asks, wherever its parameters stand: in the query, a form body or a multipart form,
 * each written with `%XX` or `%uXXXX` for one character and with `+` for a blank.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { buffer } from 'node:stream/consumers';

export interface Call {
  /** The last part of the path, such as `login` or `OBMB`. */
  readonly servlet: string;
  readonly host: string;
  readonly protocol: string;
  readonly token: string;
  readonly parameters: URLSearchParams;
  readonly files: readonly File[];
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

export async function readCall(request: IncomingMessage): Promise<Call> {
  const [path = '', query = ''] = (request.url ?? '').split(/\?(.*)/s);
  const pairs = readPairs(query);
  const files: File[] = [];
  const body = await buffer(request);
  const type = request.headers['content-type'] ?? '';
  if (type.startsWith('multipart/form-data')) {
    const form = await new Response(new Uint8Array(body), {
      headers: { 'content-type': type },
    }).formData();
    for (const [name, value] of form) {
      if (typeof value === 'string') pairs.push([name, value]);
      else files.push(value);
    }
  } else pairs.push(...readPairs(body.toString('latin1')));
  return {
    servlet: path.slice(path.lastIndexOf('/') + 1),
    host: request.headers.host ?? '',
    protocol: String(request.headers['x-forwarded-proto'] ?? 'http'),
    token: String(request.headers['qtok'] ?? ''),
    parameters: new URLSearchParams(pairs),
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

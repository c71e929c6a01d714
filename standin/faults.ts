/** Troubles on the way between a client and the server. */
import type { ServerResponse } from 'node:http';

export type Fault =
  /** The call is answered after so many milliseconds. */
  | { readonly delay: number }
  /** The connection breaks before the server has looked at the call. */
  | 'refused'
  /** The server does its work, then the connection breaks. */
  | 'answer lost'
  /** A readable reply with an empty list. */
  | 'empty'
  | { readonly status: number }
  /** Status 200 with this page in place of the reply. */
  | { readonly page: string }
  | { readonly redirect: string };

/** A fault that answers in the server's place. */
export type Intrusion = Exclude<Fault, 'answer lost' | { readonly delay: number }>;

export function intrude(response: ServerResponse, fault: Intrusion): void {
  if (fault === 'refused') return breakOff(response);
  if (fault === 'empty') {
    response.setHeader('Content-Type', 'application/json');
    response.end(JSON.stringify({ success: true, listSize: 0, data: [] }));
  } else if ('status' in fault) response.writeHead(fault.status).end('Trouble on our side');
  else if ('redirect' in fault) response.writeHead(302, { Location: fault.redirect }).end();
  else response.writeHead(200, { 'Content-Type': 'text/html' }).end(fault.page);
}

/**
 * Ends the connection in the middle of the answer. Had none begun, a browser would send the call
 * again by itself, and the client would never hear of the trouble.
 */
export function breakOff(response: ServerResponse): void {
  response.writeHead(200, { 'Content-Length': '1000' });
  response.write(' ', () => response.socket?.end());
}

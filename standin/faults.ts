/** Simulates faults between a client and the server. */
import type { ServerResponse } from 'node:http';
import { setTimeout } from 'node:timers/promises';

import type { Call } from './http.ts';

export type Fault =
  /** The call is answered after so many milliseconds. */
  | { readonly delay: number }
  /** The call is answered once the trouble is over. */
  | 'late'
  /** The call is never answered, and nothing is done. */
  | 'held'
  /** The connection breaks before the server has looked at the call. */
  | 'no connection'
  /** The server does its work, then the connection breaks. */
  | 'answer lost'
  /** A readable reply with an empty list. */
  | 'empty'
  | { readonly status: number }
  /** Status 200 with this page in place of the reply. */
  | { readonly page: string }
  | { readonly redirect: string };

type Trouble = Exclude<Fault, { readonly delay: number } | 'late'>;

export class Faults {
  readonly #planned = new Set<{
    hits: (call: Call) => boolean;
    fault: Fault;
    times: number;
    ended: Promise<void>;
  }>();

  /** Plans a fault for the calls that `hits` picks. The function that it answers ends the fault. */
  plan(hits: (call: Call) => boolean, fault: Fault, times: number): () => void {
    let end = () => {};
    const ended = new Promise<void>((resolve) => (end = resolve));
    const planned = { hits, fault, times, ended };
    this.#planned.add(planned);
    return () => {
      this.#planned.delete(planned);
      end();
    };
  }

  /** Delays the call if that is planned, and answers the fault that it meets, if any. */
  async meet(call: Call): Promise<Trouble | undefined> {
    for (const planned of this.#planned) {
      if (!planned.hits(call)) continue;
      planned.times -= 1;
      if (planned.times === 0) this.#planned.delete(planned);
      const { fault, ended } = planned;
      if (fault === 'late') await ended;
      else if (typeof fault === 'string' || !('delay' in fault)) return fault;
      else await setTimeout(fault.delay, undefined, { ref: false });
    }
    return undefined;
  }
}

/** Answers the call with the fault, in place of the server. */
export function answerWithFault(
  response: ServerResponse,
  fault: Exclude<Trouble, 'answer lost'>,
): void {
  if (fault === 'held') return;
  if (fault === 'no connection') return breakOff(response);
  if (fault === 'empty') {
    response.setHeader('Content-Type', 'application/json');
    response.end(JSON.stringify({ success: true, listSize: 0, data: [] }));
  } else if ('status' in fault) response.writeHead(fault.status).end('Trouble on our side');
  else if ('redirect' in fault) response.writeHead(302, { Location: fault.redirect }).end();
  else response.writeHead(200, { 'Content-Type': 'text/html' }).end(fault.page);
}

/**
 * Ends the connection in the middle of the answer. Without any answer, a browser would send the call again by
 * itself, and the client would never notice the fault.
 */
export function breakOff(response: ServerResponse): void {
  response.writeHead(200, { 'Content-Length': '1000' });
  response.write(' ', () => response.socket?.end());
}

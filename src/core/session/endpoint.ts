/**
 * The server that a log-in goes to: the deployment's own, or the one that the support has chosen for this
 * device by a hidden switch.
 */
import { config } from './config.ts';
import { getKV, setKV } from '../store/store.ts';

export interface Endpoint {
  readonly protocol: 'https' | 'http';
  /** The host, with its port where it has one. */
  readonly endpoint: string;
}

const LOOPBACK = /^(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/;

let chosen: Endpoint | undefined;

export function defaultEndpoint(): Endpoint {
  return chosen ?? readEndpoint(config().defaultEndpoint) ?? { protocol: 'https', endpoint: '' };
}

/** Reads `https://host`, or a host alone. Only for a server on this device itself is http allowed. */
export function readEndpoint(address: string): Endpoint | undefined {
  const full = address.includes('://') ? address : `https://${address}`;
  if (!URL.canParse(full)) return undefined;
  const url = new URL(full);
  const isPlain = url.protocol === 'http:' && LOOPBACK.test(url.host);
  return { protocol: isPlain ? 'http' : 'https', endpoint: url.host };
}

/** Sends log-ins there from now on, also after a restart. */
export async function chooseEndpoint(address: string): Promise<void> {
  await setKV('endpoint0', address);
  chosen = readEndpoint(address);
}

export async function restoreEndpoint(): Promise<void> {
  chosen = readEndpoint(await getKV('endpoint0'));
}

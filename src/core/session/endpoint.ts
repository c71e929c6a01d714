/**
 * The server that is spoken to before anybody has logged in: the deployment's own, or the one that
 * the support's hidden switch has chosen for this device.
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

/** Reads `https://host`; a host alone will do. Only this device itself may be spoken to without https. */
export function readEndpoint(address: string): Endpoint | undefined {
  const full = address.includes('://') ? address : `https://${address}`;
  if (!URL.canParse(full)) return undefined;
  const url = new URL(full);
  const plain = url.protocol === 'http:' && LOOPBACK.test(url.host);
  return { protocol: plain ? 'http' : 'https', endpoint: url.host };
}

/** From now on, and after a restart, the login goes there. */
export async function chooseEndpoint(address: string): Promise<void> {
  await setKV('endpoint0', address);
  chosen = readEndpoint(address);
}

export async function restoreEndpoint(): Promise<void> {
  chosen = readEndpoint(await getKV('endpoint0'));
}

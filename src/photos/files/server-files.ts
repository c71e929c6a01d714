/**
 * The server's files, as this device sees them. A file is fetched once and stays; its whole path
 * names it, and the user whom it was fetched for. All who want the same one share its transfer.
 */
import { Listeners } from '../../core/listeners.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { download } from '../../core/requests/send.ts';
import { getPMO } from '../../core/session/session.ts';
import { stay } from '../../core/session/stay.ts';
import { exec } from '../../device/bridge.ts';
import { addressOf, isAtServer, keepCopy, ownCopies } from './copies.ts';
import { latestFirst } from './latest-first.ts';

const coming = new Map<string, Promise<File>>();
const listeners = new Listeners<string>();

/**
 * The file behind an address at the server (`/…`) or on this device. Fails when it can't be had now.
 * A file that the device has no room for is only answered. It comes as soon as fewer than `atOnce` do.
 */
export async function getFile(path: string, atOnce?: number): Promise<File> {
  const address = addressOf(path);
  const kept = await exec('Files', 'read', [address]);
  if (kept) return kept;
  if (!isAtServer(path)) throw new RequestFailure('missing');
  const transfer = coming.get(address) ?? fetchFile(path, address, atOnce);
  if (!coming.has(address)) {
    coming.set(address, transfer);
    listeners.emit(path);
    const forget = () => {
      coming.delete(address);
      listeners.emit(path);
    };
    transfer.then(forget, forget);
  }
  return transfer;
}

export interface Kept {
  has(path: string): boolean;
}

/** Which of these files are on the device now. */
export async function keptOf(paths: Iterable<string>): Promise<Kept> {
  const wanted = Array.from(new Set(paths)).filter(isAtServer);
  const beginning = ownCopies();
  const have = await exec('Files', 'have', [wanted.map((path) => beginning + path)]);
  const kept = new Set(wanted.filter((_, index) => have[index]));
  return { has: (path) => !isAtServer(path) || kept.has(path) };
}

export function isComing(path: string): boolean {
  return coming.has(addressOf(path));
}

/** Takes a file of this device for the one behind this path. */
export async function adopt(path: string, file: File): Promise<void> {
  if (isAtServer(path)) await exec('Files', 'write', [file, addressOf(path)]);
}

/** Told the path of a file that begins to come, has come or has failed to. */
export function onFiles(listener: (path: string) => void, signal: AbortSignal): void {
  listeners.add(listener, signal);
}

/** The paths of all files that the device keeps for the user. */
export async function keptPaths(): Promise<readonly string[]> {
  const beginning = ownCopies();
  const sizes = await exec('Files', 'sizes', [beginning]);
  return Array.from(sizes.keys(), (address) => address.slice(beginning.length));
}

export async function removeFile(path: string): Promise<void> {
  await exec('Files', 'remove', [addressOf(path)]);
}

function urlOf(path: string): string {
  const { protocol, endpoint } = getPMO();
  return `${protocol}://${endpoint}${path}`;
}

async function fetchFile(path: string, address: string, atOnce?: number): Promise<File> {
  // The code tells one content from the next; the server knows the file without it.
  const url = urlOf(path.replace(/-fcode\d+-/, ''));
  const here = stay();
  const content = await latestFirst(() => download(url, here), atOnce);
  const name = path.slice(path.lastIndexOf('/') + 1);
  if (content.size === 0 || isPageInstead(name, content)) throw new RequestFailure('unreadable');
  const file = new File([content], name, { type: typeOf(name, content) });
  await keepCopy(address, file);
  return file;
}

/** A log-in page, a refusal or a few words, in the place of a file that is something else. */
function isPageInstead(name: string, { type }: Blob): boolean {
  if (/html|json/.test(type)) return !/\.(html?|json)$/i.test(name);
  return type.startsWith('text/') && typeByName(name) !== undefined;
}

const TYPES: Readonly<Record<string, string>> = {
  gif: 'image/gif',
  jpeg: 'image/jpeg',
  jpg: 'image/jpeg',
  pdf: 'application/pdf',
  png: 'image/png',
};

/** Some servers call every file a stream of bytes. */
function typeOf(name: string, { type }: Blob): string {
  return (/^(|.*octet-stream)$/.test(type) && typeByName(name)) || type;
}

function typeByName(name: string): string | undefined {
  return TYPES[name.slice(name.lastIndexOf('.') + 1).toLowerCase()];
}

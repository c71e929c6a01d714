/**
 * Downloads the server's files and reads their copies on this device. Each user has copies of their own,
 * stored by the file's path. Simultaneous requests for one file share a download.
 */
import { Listeners } from '../../core/listeners.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { download } from '../../core/requests/send.ts';
import { getPMO } from '../../core/session/session.ts';
import { stay } from '../../core/session/stay.ts';
import { device } from '../../device/bridge.ts';
import { addressOf, isAtServer, keepCopy, ownCopies } from './copies.ts';
import { latestFirst } from './latest-first.ts';

const coming = new Map<string, Promise<File>>();
const listeners = new Listeners<string>();

/**
 * Returns the file at this path of the server (`/…`) or address on this device. Throws if it can't be
 * downloaded now. A download starts when fewer than `atOnce` are running, and is stored if there is room.
 */
export async function getFile(path: string, atOnce?: number): Promise<File> {
  const address = addressOf(path);
  const kept = await device.files.read(address);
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

/** The same for a list, where a photo of this device is shown in a small copy. */
export async function getThumbnail(path: string): Promise<Blob> {
  if (isAtServer(path)) return getFile(path);
  const thumbnail = await device.files.readThumbnail(path);
  if (!thumbnail) throw new RequestFailure('missing');
  return thumbnail;
}

export interface Kept {
  has(path: string): boolean;
}

/** Which of these files are on the device now. */
export async function keptOf(paths: Iterable<string>): Promise<Kept> {
  const wanted = Array.from(new Set(paths)).filter(isAtServer);
  const beginning = ownCopies();
  const have = await device.files.have(wanted.map((path) => beginning + path));
  const kept = new Set(wanted.filter((_, index) => have[index]));
  return { has: (path) => !isAtServer(path) || kept.has(path) };
}

export function isComing(path: string): boolean {
  return coming.has(addressOf(path));
}

/** Stores a file of this device as the copy of the server's file, so that it needn't be downloaded. */
export async function adopt(path: string, file: File): Promise<void> {
  if (isAtServer(path)) await device.files.write(file, addressOf(path));
}

/** The listener gets the path of a file when its download starts or ends. */
export function onFiles(listener: (path: string) => void, signal: AbortSignal): void {
  listeners.add(listener, signal);
}

/** The paths of all copies that the user has on this device. */
export async function keptPaths(): Promise<readonly string[]> {
  const beginning = ownCopies();
  const sizes = await device.files.sizes(beginning);
  return Array.from(sizes.keys(), (address) => address.slice(beginning.length));
}

export async function removeFile(path: string): Promise<void> {
  await device.files.remove(addressOf(path));
}

function urlOf(path: string): string {
  const { protocol, endpoint } = getPMO();
  return `${protocol}://${endpoint}${path}`;
}

async function fetchFile(path: string, address: string, atOnce?: number): Promise<File> {
  // The change code only tells the copies apart: the server's address is without it.
  const url = urlOf(path.replace(/-fcode\d+-/, ''));
  const signal = stay();
  const content = await latestFirst(() => download(url, signal), atOnce);
  const name = path.slice(path.lastIndexOf('/') + 1);
  if (content.size === 0 || isPageInstead(name, content)) throw new RequestFailure('unreadable');
  const file = new File([content], name, { type: typeOf(name, content) });
  await keepCopy(address, file);
  return file;
}

/** Whether the server has sent a log-in page or a message instead of the file. */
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

/** Some servers send every file as `application/octet-stream`. */
function typeOf(name: string, { type }: Blob): string {
  return (/^(|.*octet-stream)$/.test(type) && typeByName(name)) || type;
}

function typeByName(name: string): string | undefined {
  return TYPES[name.slice(name.lastIndexOf('.') + 1).toLowerCase()];
}

/**
 * Whether the server can be reached, as far as the client knows: every request that ends says so.
 * Whoever needs to know asks `getIsOnline`; one probe serves all who ask while it runs.
 */
import { CONST } from '../constants.ts';
import { Listeners } from '../listeners.ts';
import { modes } from '../modes.ts';
import { getPMO } from '../session/session.ts';
import { getReadReq } from './builders.ts';
import { exchange } from './exchange.ts';

let online = true;
let known = Date.now();
let probe: Promise<boolean> | undefined;
const listeners = new Listeners<boolean>();

export function isOnline(): boolean {
  return online;
}

export function setOnline(o: boolean): void {
  known = Date.now();
  if (o === online) return;
  online = o;
  listeners.tell(o);
}

/** Told when the server was lost or found. */
export function onOnline(listener: (online: boolean) => void, signal?: AbortSignal): void {
  listeners.add(listener, signal);
}

/** What was learnt in the last five seconds counts, unless the answer must be fresh. */
export function getIsOnline(fresh = false): Promise<boolean> {
  if (!probe && !fresh && Date.now() - known < CONST.FIVE_SECONDS) return Promise.resolve(online);
  probe ??= reach().finally(() => {
    probe = undefined;
  });
  return probe;
}

/** A read of one work order that doesn't exist; any answer will do. */
export function getProbe() {
  return getReadReq({ qorBT: 'OB', json: 'T', QORSrch: 'none', subTT: 'WOList', sr: 1 });
}

async function reach(): Promise<boolean> {
  const reached = !modes.emulatedOffline && (await answers());
  setOnline(reached);
  return reached;
}

async function answers(): Promise<boolean> {
  const timeout = online ? CONST.FIVE_SECONDS : CONST.TEN_SECONDS;
  try {
    await exchange({ ...getProbe(), timeout, QTOK: getPMO().QTOK });
    return true;
  } catch {
    return false;
  }
}

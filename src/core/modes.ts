/**
 * The few switches that the queue and the requests ask for on their way to the network.
 * Everyone may read them; each has one owner, who alone sets it.
 */
import { Listeners } from './listeners.ts';

export type SyncMode = 'AUTO' | 'ON-DEMAND';

interface Modes {
  /** Keeps the network closed until the user asks for a refresh. Set by the synchronization. */
  stopSync: boolean;
  /** Lets the queue go on although the network is closed. Set by the synchronization. */
  keepsSending: boolean;
  /** The user's own choice, which goes before the server's; '' when they made none. Set by the settings. */
  chkSyncModeValue: SyncMode | '';
  /** Every request fails at once and writes are only kept. Set by the settings. */
  emulatedOffline: boolean;
  /** Requests are logged. Set by the settings. */
  chkDebugging: boolean;
  /** Debug lines go to the console. Set by the settings. */
  activateConsole: boolean;
}

const state: Modes = {
  stopSync: false,
  keepsSending: false,
  chkSyncModeValue: '',
  emulatedOffline: false,
  chkDebugging: false,
  activateConsole: false,
};
const listeners = new Listeners<keyof Modes>();

export const modes: Readonly<Modes> = state;

export function setMode<M extends keyof Modes>(mode: M, value: Modes[M]): void {
  if (state[mode] === value) return;
  state[mode] = value;
  listeners.emit(mode);
}

/** Told which mode has changed, once it has. */
export function onMode(listener: (mode: keyof Modes) => void, signal?: AbortSignal): void {
  listeners.add(listener, signal);
}

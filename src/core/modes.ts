/**
 * Switches that decide whether requests and the queue may use the network, and whether they are logged.
 * Anybody may read them; each is set by one module only.
 */
import { Listeners } from './listeners.ts';

export type SyncMode = 'AUTO' | 'ON-DEMAND';

interface Modes {
  /** Nothing is sent and no list is read until the user asks for a refresh. Set by the synchronization. */
  stopSync: boolean;
  /** The calls that the queue sends although `stopSync` is set, by their numbers. Set by the synchronization. */
  keepsSending: ReadonlySet<number> | undefined;
  /** The user's own choice, which overrides the server's; '' when they made none. Set by the settings. */
  chkSyncModeValue: SyncMode | '';
  /** Every request fails at once, and writes stay in the queue. Set by the settings. */
  emulatedOffline: boolean;
  /** Requests are logged. Set by the settings. */
  chkDebugging: boolean;
  /** Debug lines go to the console. Set by the settings. */
  activateConsole: boolean;
}

const state: Modes = {
  stopSync: false,
  keepsSending: undefined,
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

/** Called with the name of a mode after it has changed. */
export function onMode(listener: (mode: keyof Modes) => void, signal?: AbortSignal): void {
  listeners.add(listener, signal);
}

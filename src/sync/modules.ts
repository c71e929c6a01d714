/**
 * How a module makes itself known. The shell draws what is registered here, in a fixed order, and
 * names no module itself: a tile appears once its module is built and the user may see it.
 */
import type { TemplateResult } from 'lit-html';
import type { Session } from '../core/session/session.ts';

const ORDER = [
  'workorders',
  'pms',
  'incidents',
  'inspections',
  'impairments',
  'tenantcommunication',
  'tenantcenter',
  'timecards',
] as const;

export type ModuleName = (typeof ORDER)[number];

export interface Tile {
  /** The element's id. */
  readonly id: string;
  readonly label: string;
  readonly icon: TemplateResult;
  /** The first part of the ids of its two badges. */
  readonly badge: string;
  /** Says in a few words how much is there for the user, now and after every change, until the signal ends. */
  readonly summary?: (say: (words: string) => void, signal: AbortSignal) => unknown;
  readonly open: () => unknown;
}

export interface Module {
  readonly name: ModuleName;
  /** Whether the user may see it. */
  readonly allowed: (session: Session) => boolean;
  readonly tile: Tile;
  /** The counter buckets of its queued writes. */
  readonly uploads: readonly string[];
  /** Its counters of records changed on the server. */
  readonly downloads: readonly string[];
}

const registered = new Map<ModuleName, Module>();

export function registerModule(module: Module): void {
  registered.set(module.name, module);
}

/** Every registered module, in the order of the menu. */
export function modules(): readonly Module[] {
  return ORDER.flatMap((name) => registered.get(name) ?? []);
}

/**
 * Everything that the rest of the client knows of a module. It says so once, when the client starts,
 * and nobody names it: its tile appears where the user may see it, and its records open from anywhere.
 */
import type { TemplateResult } from 'lit-html';
import {
  dataModules,
  registerDataModule,
  type DataModule,
  type ModuleName,
} from '../sync/modules.ts';

export interface Module extends DataModule {
  readonly tile: Tile;
  /** Opens one of its records, by its id or the placeholder under which a phone created it. */
  readonly open?: (id: string) => unknown;
}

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

const registered = new Map<ModuleName, Module>();

export function registerModule(module: Module): void {
  registered.set(module.name, module);
  registerDataModule(module);
}

/** In the order of the menu. */
export function modules(): readonly Module[] {
  return dataModules().flatMap(({ name }) => registered.get(name) ?? []);
}

/** Opens a record of a module that this one may not know. */
export async function open(module: ModuleName, id: string): Promise<void> {
  await registered.get(module)?.open?.(id);
}

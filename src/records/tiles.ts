/** The tiles of the main menu. They are there for the first page; the rest of each module is loaded later. */
import type { TemplateResult } from 'lit-html';
import type { Session } from '../core/session/session.ts';
import { ORDER, type ModuleName } from '../sync/modules.ts';

export interface Tile {
  /** The module's name. */
  readonly name: ModuleName;
  /** Whether the user may see it. */
  readonly allowed: (session: Session) => boolean;
  /** The element's id. */
  readonly id: string;
  readonly label: string;
  readonly icon: TemplateResult;
  /** The first part of the ids of its two badges. */
  readonly badge: string;
}

const known = new Map<ModuleName, Tile>();

export function registerTiles(...tiles: readonly Tile[]): void {
  for (const tile of tiles) known.set(tile.name, tile);
}

/** In the order of the menu. */
export const tiles = (): readonly Tile[] => ORDER.flatMap((name) => known.get(name) ?? []);

/**
 * A section of the work-order editor: it is made when a work order opens, and draws itself from the
 * scene alone. It knows no other section; what it changes, all see in the next scene.
 */
import type { Building } from '../../buildings/building.ts';
import type { Session } from '../../core/session/session.ts';
import type { Changes } from '../../core/store/store.ts';
import type { Write } from '../../records/save.ts';
import type { Section } from '../../records/sections.ts';
import type { WorkOrderHost } from '../../records/work-order-host.ts';
import type { WorkOrder } from '../work-order.ts';

export interface Scene {
  readonly order: WorkOrder;
  readonly session: Session;
  /** Undefined while the device doesn't have it. */
  readonly building: Building | undefined;
  /** In milliseconds since 1970. */
  readonly now: number;
  /** Whether changes wait to be sent. */
  readonly isUnsent: boolean;
}

export interface Editor {
  readonly host: WorkOrderHost;
  /** Ends when the user leaves. */
  readonly signal: AbortSignal;
  /** Names what the user has typed for this work order. */
  readonly draftKey: string;
  /** Saves a change of the work order on screen. False when the device couldn't keep it; the user knows. */
  readonly save: (
    writes: Write<WorkOrder> | readonly Write<WorkOrder>[],
    alongside?: Changes,
  ) => Promise<boolean>;
  /** For a section whose own state has changed. */
  readonly redraw: () => void;
}

export type MakeSection = (editor: Editor) => Section<Scene> | Promise<Section<Scene>>;

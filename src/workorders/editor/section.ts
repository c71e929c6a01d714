/** The sections of a work order draw from the order and its building. */
import type { Building } from '../../buildings/building.ts';
import type { Named } from '../../core/text/decode.ts';
import type { Files } from '../../photos/files-section.ts';
import * as records from '../../records/editor/section.ts';
import type { Timer } from '../../timer/clocks.ts';
import type { WorkOrder } from '../work-order.ts';

export interface Known extends Files {
  /** Undefined while the device doesn't have it. */
  readonly building: Building | undefined;
  /** Who can be billed; none where nobody has to be named. */
  readonly payers: readonly Named[];
  readonly timer: Timer;
}

export type Scene = records.Scene<WorkOrder, Known>;
export type Editor = records.Editor<WorkOrder>;
export type MakeSection = records.MakeSection<WorkOrder, Known>;

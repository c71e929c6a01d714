/** The sections of a PM task draw from the task and its building. */
import type { Building } from '../../buildings/building.ts';
import type { Named } from '../../core/text/decode.ts';
import type { Files } from '../../photos/files-section.ts';
import * as records from '../../records/editor/section.ts';
import type { Timer } from '../../timer/clocks.ts';
import type { PMTask } from '../pm-task.ts';

export interface Known extends Files {
  /** Undefined while the device doesn't have it. */
  readonly building: Building | undefined;
  /** Nobody is billed for maintenance by name. */
  readonly payers: readonly Named[];
  readonly timer: Timer;
}

export type Scene = records.Scene<PMTask, Known>;
export type Editor = records.Editor<PMTask>;
export type MakeSection = records.MakeSection<PMTask, Known>;

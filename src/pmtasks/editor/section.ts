/** The types for the sections of a PM task. */
import type { Files } from '../../photos/files-section.ts';
import type { Billed } from '../../records/charges/billing-fields.ts';
import type * as records from '../../records/editor/section.ts';
import type { Clocked } from '../../timer/tracked.ts';
import type { PMTask } from '../pm-task.ts';

export interface Known extends Files, Billed, Clocked {
  /** Whether the building has still to be read from the server. */
  readonly isBuildingAwaited: boolean;
}

export type Props = records.SectionProps<PMTask, Known>;
export type Editor = records.Editor<PMTask>;
export type MakeSection = records.MakeSection<PMTask, Known>;

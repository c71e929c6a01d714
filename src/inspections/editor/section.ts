/** What the sections of an inspection's screen are drawn from: the inspection, and what was read besides. */
import type { Files } from '../../photos/files-section.ts';
import type { Billed } from '../../records/charges/billing-fields.ts';
import type * as records from '../../records/editor/section.ts';
import type { Clocked } from '../../timer/tracked.ts';
import type { AskedSection } from '../answering/sections.ts';
import type { Inspection } from '../inspection.ts';

export interface Known extends Files, Billed, Clocked {
  /** Whether the device lacks the building only because the server hasn't been asked for it yet. */
  readonly isBuildingAwaited: boolean;
  /** Whether the user has started this dynamic inspection on this phone. */
  readonly isStarted: boolean;
  /** The sections whose questions are on this screen; the first one is about the whole inspection. */
  readonly asked: readonly AskedSection[];
}

export type Props = records.SectionProps<Inspection, Known>;
export type Editor = records.Editor<Inspection>;
export type MakeSection = records.MakeSection<Inspection, Known>;

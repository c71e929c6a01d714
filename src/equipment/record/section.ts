/** What the sections of a piece of equipment are drawn from: its record, and what was read besides. */
import type { Files } from '../../photos/files-section.ts';
import type * as records from '../../records/editor/section.ts';
import type { Equipment } from '../equipment.ts';

export interface Known extends Files {
  /** Whether its form has unsaved changes. */
  readonly isEdited: boolean;
}

export type Props = records.SectionProps<Equipment, Known>;
export type MakeSection = records.MakeSection<Equipment, Known>;

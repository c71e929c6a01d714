/** The sections of a piece of equipment draw from its record and its files. */
import type { Files } from '../../photos/files-section.ts';
import type * as records from '../../records/editor/section.ts';
import type { Equipment } from '../equipment.ts';

export interface Known extends Files {
  /** Something was entered in its form that isn't saved yet. */
  readonly isEdited: boolean;
}

export type Props = records.SectionProps<Equipment, Known>;
export type MakeSection = records.MakeSection<Equipment, Known>;

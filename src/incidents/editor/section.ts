/** The sections of an incident draw from the incident and what else they have to know. */
import type { Building } from '../../buildings/building.ts';
import type { Files } from '../../photos/files-section.ts';
import type * as records from '../../records/editor/section.ts';
import type { Incident } from '../incident.ts';

export interface Known extends Files {
  /** Undefined while the device doesn't have it. */
  readonly building: Building | undefined;
}

export type Props = records.SectionProps<Incident, Known>;
export type Editor = records.Editor<Incident>;
export type MakeSection = records.MakeSection<Incident, Known>;

/** What the sections of an incident's screen are drawn from: the incident, and what was read besides. */
import type { Building } from '../../buildings/building.ts';
import type { Files } from '../../photos/files-section.ts';
import type * as records from '../../records/editor/section.ts';
import type { Incident } from '../incident.ts';

export interface Known extends Files {
  /** Undefined if it is not on the device. */
  readonly building: Building | undefined;
}

export type Props = records.SectionProps<Incident, Known>;
export type Editor = records.Editor<Incident>;
export type MakeSection = records.MakeSection<Incident, Known>;

/** Its type, which says what sections it has; undefined if the building no longer has the type. */
export const typeOf = ({ record, building }: Props) =>
  building?.incidentTypes.find(({ name }) => name === record.incidentType);

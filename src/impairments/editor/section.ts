/** The sections of an impairment draw from the record and what else they have to know. */
import type { Summary } from '../../buildings/buildings.ts';
import { formatDt } from '../../core/text/dates.ts';
import type * as records from '../../records/editor/section.ts';
import type { Impairment } from '../impairment.ts';
import { contactsFor, type Event, type ImpairmentTypes } from '../types.ts';

export interface Known {
  /** Undefined where the device doesn't have them. */
  readonly types: ImpairmentTypes | undefined;
  readonly building: Summary<'namesForImpairments'> | undefined;
}

export type Props = records.SectionProps<Impairment, Known>;
export type Editor = records.Editor<Impairment>;

/** Who has to be told of a change, and what it changes. */
export function whomToTell({ types, record }: Props, event: Event) {
  const { site: buildingId, impairmentTypeId: typeId, estimatedDateRestored } = record;
  return {
    /** Undefined while the device doesn't know them. */
    contacts: types && contactsFor(types, { buildingId, typeId }, event),
    // Its status may change by itself while they are on the telephone.
    of: formatDt(estimatedDateRestored),
  };
}

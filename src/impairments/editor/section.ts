/** What the sections of an impairment's screen are drawn from: the record, and what was read besides. */
import type { Summary } from '../../buildings/buildings.ts';
import type * as records from '../../records/editor/section.ts';
import { durationOf, sayDuration, type Impairment } from '../impairment.ts';
import { contactsFor, type Occasion, type ImpairmentTypes } from '../types.ts';

export interface Known {
  /** Undefined if they are not on the device. */
  readonly types: ImpairmentTypes | undefined;
  readonly building: Summary<'namesForImpairments'> | undefined;
}

export type Props = records.SectionProps<Impairment, Known>;
export type Editor = records.Editor<Impairment>;

/** Who has to be notified on an occasion, and what they are told. */
export function whomToNotify({ types, record }: Props, occasion: Occasion) {
  const { site: buildingId, impairmentTypeId: typeId } = record;
  return {
    /** Undefined if they are not on the device. */
    contacts: types && contactsFor(types, { buildingId, typeId }, occasion),
    // Changes only when somebody extends it. The status may become "Overdue" during a call, and a server in
    // another time zone writes the expected end differently.
    told: sayDuration(durationOf(record)),
  };
}

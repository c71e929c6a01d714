/** The row of an incident: what has happened, where and when. */
import { sayPlace } from '../../buildings/place.ts';
import { formatDtOnly } from '../../core/text/dates.ts';
import { row } from '../../kit/views/rows.ts';
import type { RowProps } from '../../records/list/list.ts';
import { keysOf } from '../../records/reference.ts';
import { badgesOf } from '../badges.ts';
import type { IncidentRow } from '../incident.ts';
import { incidents } from '../repository.ts';

export function listRow(
  incident: IncidentRow,
  index: number,
  { unsentBadges }: RowProps,
  open: () => unknown,
) {
  const { incidentType, buildingName, dateOccurred } = incident;
  return row({
    id: `incli_${index}`,
    title: incidentType,
    lines: [sayPlace(incident), buildingName],
    when: dateOccurred ? ['Occurred', formatDtOnly(dateOccurred)] : [],
    badges: [...badgesOf(incident), ...unsentBadges(keysOf(incidents.key, incident))],
    isCritical: incident.alert,
    open,
  });
}

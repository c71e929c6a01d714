/** An inspection in a list: what, where, for whom, and by when. */
import { formatDtOnly } from '../../core/text/dates.ts';
import { row } from '../../kit/views/rows.ts';
import type { RowProps } from '../../records/list/list.ts';
import { keysOf } from '../../records/reference.ts';
import type { Status } from '../../timer/clock.ts';
import { clockBadges } from '../../timer/marked.ts';
import type { ArrivingRow } from '../arriving.ts';
import { badgesOf } from '../badges.ts';
import type { InspectionRow } from '../inspection.ts';
import { inspections } from '../repository.ts';

export type ShownRow = (InspectionRow & { readonly clock?: Status }) | ArrivingRow;

export function listRow(
  inspection: ShownRow,
  index: number,
  { now, unsentBadges }: RowProps,
  open: () => unknown,
) {
  const { inspectionTitle: title, dueDate, buildingName, isTenantInspection } = inspection;
  const when = dueDate ? ['Due', formatDtOnly(dueDate)] : [];
  if ('arrived' in inspection) return row({ title, lines: [progressOf(inspection)], when });
  return row({
    id: `inspli_${index}`,
    title,
    lines: [buildingName, isTenantInspection ? inspection.referToAs : ''],
    when,
    badges: [
      ...clockBadges(inspection.clock),
      ...badgesOf(inspection, now),
      ...unsentBadges(keysOf(inspections.key, inspection)),
    ],
    open,
  });
}

const progressOf = ({ sections, arrived }: ArrivingRow) =>
  arrived > 0 ? `Loading section ${arrived}/${sections}` : 'Download Pending';

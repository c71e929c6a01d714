/** The row of an impairment: where, since when, until when, and its status. */
import { formatDt } from '../../core/text/dates.ts';
import { transition } from '../../kit/pages.ts';
import { row } from '../../kit/views/rows.ts';
import type { RowProps } from '../../records/list/list.ts';
import { keysOf } from '../../records/reference.ts';
import { badgesOf } from '../badges.ts';
import type { ImpairmentRow } from '../impairment.ts';
import { impairments } from '../repository.ts';

export function listRow(impairment: ImpairmentRow, index: number, { now, unsentBadges }: RowProps) {
  const { serviceRequestId: id, siteName, impairmentTypeName } = impairment;
  return row({
    id: `impli_${index}`,
    title: siteName,
    lines: [
      `Start on: ${formatDt(impairment.startDate)}`,
      `Expected restore on: ${formatDt(impairment.estimatedDateRestored)}`,
    ],
    badges: [
      ...badgesOf(impairment, now),
      { label: impairmentTypeName },
      ...unsentBadges(keysOf(impairments.key, impairment)),
    ],
    open: () => transition('pageImpairmentEdit', { id }),
  });
}

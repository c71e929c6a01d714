/** How the user's tasks and messages are listed: by day, the newest first, each as its module shows it. */
import {
  formatTime,
  getDisplayDate,
  parseQorDate,
  parseQorDateOnly,
} from '../../core/text/dates.ts';
import { unbroken, type Row } from '../../kit/views/rows.ts';
import type { RowProps } from '../../records/list/list.ts';
import { moduleNamed, open } from '../../records/modules.ts';
import { keysOf } from '../../records/reference.ts';
import type { ModuleName } from '../../sync/modules.ts';

interface Dated {
  readonly dateCreated: string;
}

export function newestFirst<T extends Dated>(entries: readonly T[]): T[] {
  return entries
    .map((entry) => ({ entry, at: parseQorDate(entry.dateCreated)?.getTime() ?? 0 }))
    .sort((one, other) => other.at - one.at)
    .map(({ entry }) => entry);
}

export function dayOf({ dateCreated }: Dated, now: number): string {
  const day = parseQorDateOnly(dateCreated);
  return day ? getDisplayDate(new Date(now), day) : 'EARLIER';
}

/**
 * What all rows have in common, whatever their module. `about` is the record's building, or who has written.
 */
export function rowOf(
  module: ModuleName,
  id: string,
  about: string,
  { dateCreated }: Dated,
  props: RowProps,
) {
  const { records, tile } = moduleNamed(module)!;
  const created = parseQorDate(dateCreated);
  return {
    sign: tile.icon,
    // In a column of its own the time would leave less room for the title.
    lines: [[about, created && unbroken(formatTime(created))].filter(Boolean).join('\u00a0· ')],
    badges: props.unsentBadges(keysOf(records!.key, { serviceRequestId: id, externalMapping: '' })),
    open: () => open(module, id),
  } satisfies Partial<Row>;
}

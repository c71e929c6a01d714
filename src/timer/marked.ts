/** Adds the status of work clocks to the rows of a list, and the badges for it. */
import type { Badge } from '../kit/views/rows.ts';
import { lastingId } from '../records/reference.ts';
import type { Watched } from '../records/watch.ts';
import type { Status } from './clock.ts';
import { clockKeys, readClocks } from './clocks.ts';

type Rows<Row> = Watched<readonly Row[] | undefined>;

export function withClocks<Row extends Parameters<typeof lastingId>[0]>(
  rows: Rows<Row>,
): Rows<Row & { readonly clock?: Status }> {
  return {
    get keys() {
      return [...rows.keys, ...clockKeys()];
    },
    async read() {
      const [all, clocks] = await Promise.all([rows.read(), readClocks()]);
      const statuses = new Map(clocks.map(({ id, status }) => [id, status]));
      return all?.map((row) => {
        const clock = statuses.get(lastingId(row));
        return clock ? { ...row, clock } : row;
      });
    },
  };
}

export function clockBadges(status: Status | undefined): readonly Badge[] {
  if (status === 'running') return [{ label: 'Timer Running', icon: 'timer', tone: 'good' }];
  return status === 'paused' ? [{ label: 'Timer Paused', icon: 'pause' }] : [];
}

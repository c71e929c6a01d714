/**
 * Offers the user's own impairments that the filters leave out. The list begins with the building and type
 * that they worked with last, so it may show two of the five that the menu has announced.
 */
import type { RecordList } from '../../records/list/list.ts';
import type { Watched } from '../../records/watch.ts';
import type { ImpairmentRow } from '../impairment.ts';
import { impairmentsList, isMine } from '../repository.ts';
import { areOwnShown, showOwn } from './view.ts';

const own = impairmentsList.shown(isMine);

/** `found` are the rows that match the filters. */
export function withOwn(
  found: Watched<readonly ImpairmentRow[] | undefined>,
): Pick<RecordList<ImpairmentRow>, 'rows' | 'arrange' | 'further'> {
  let others: readonly ImpairmentRow[] = [];
  return {
    rows: {
      get keys() {
        return found.keys;
      },
      async read() {
        const [rows, mine = []] = await Promise.all([found.read(), own.read()]);
        const ids = new Set(rows?.map(({ serviceRequestId }) => serviceRequestId));
        others = mine.filter(({ serviceRequestId }) => !ids.has(serviceRequestId));
        return rows;
      },
    },
    arrange: (rows) => (areOwnShown() ? [...rows, ...others] : rows),
    further: () =>
      areOwnShown() || others.length === 0
        ? undefined
        : { label: `See ${others.length} More of Yours`, run: showOwn },
  };
}

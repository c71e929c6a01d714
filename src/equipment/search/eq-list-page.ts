/** The page with the results of a search. Equipment that is deleted meanwhile disappears. */
import { bindEvent, getDOM, show } from '../../kit/controls/binding.ts';
import { transition, type Visit } from '../../kit/pages.ts';
import { row } from '../../kit/views/rows.ts';
import { showList } from '../../records/list/list.ts';
import { keysOf } from '../../records/reference.ts';
import { refreshIndicator } from '../../records/refresh-indicator.ts';
import { downloadEquipment } from '../loaders.ts';
import { equipmentIn, equipmentKey } from '../repository.ts';
import markup from './eq-list-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageEqList: {
      readonly buildingId: string;
      /** In the order in which they were found. */
      readonly ids: readonly string[];
      readonly code: string;
    };
  }
}

export async function pageEqListShown({ args, leave, signal }: Visit<'pageEqList'>): Promise<void> {
  const { buildingId, ids, code } = args;
  const [content, spinner] = [getDOM('eqListContent'), getDOM('eqListLoading')];
  refreshIndicator('refreshIndicatorEqList', 'pms', signal, () => downloadEquipment(buildingId));
  bindEvent('btnEqListCancel', 'click', () => leave({ withOpener: true }));
  const { rows } = equipmentIn(buildingId);
  const wanted = new Set(ids);
  await showList(
    {
      id: 'equipmentList',
      noun: 'equipment records',
      rows,
      renew: async () => {},
      canGrow: () => true,
      arrange: (all) => all.filter(({ serviceRequestId: id }) => wanted.has(id)),
      idOf: ({ serviceRequestId }) => serviceRequestId,
      row: (equipment, _, { unsentBadges }) =>
        row({
          title: equipment.name,
          lines: [equipment.categoryName, equipment.place],
          when: [equipment.status],
          badges: unsentBadges(keysOf(equipmentKey, equipment)),
          isCritical: equipment.critical,
          open: () => transition('pageEqRecord', { id: equipment.serviceRequestId, code }),
        }),
    },
    content,
    (isLoading) => show(spinner, isLoading),
    signal,
  );
}

/** The lists that the device keeps, and shows without a network too. */
import { getPartialBuildingList } from '../../buildings/buildings.ts';
import type { Session } from '../../core/session/session.ts';
import { choice } from '../../kit/controls/choice.ts';
import { transition } from '../../kit/pages.ts';
import { choicesFor, choose } from '../../records/list/choices.ts';
import { checkForServerUpdates } from '../../sync/on-demand/check.ts';
import { updateViaReqWithOffline } from '../loaders.ts';
import { LISTS, type OfflineName } from './lists.ts';
import type { ShownRows } from './shown-rows.ts';

export async function offlineList(
  name: OfflineName,
  session: Session,
  signal: AbortSignal,
): Promise<ShownRows> {
  const { source, hasBuildingFilter } = LISTS[name];
  const buildings = [
    { buildingId: '0', buildingName: `-- All ${session.referToBuildingAsPlural} --` },
    ...(await getPartialBuildingList('names')),
  ];
  const chosen = () => {
    const { buildingId } = choicesFor(`workorders ${name}`, { buildingId: '0' });
    return buildings.find((one) => one.buildingId === buildingId) ?? buildings[0]!;
  };
  return {
    rows: source.rows,
    renew: () => updateViaReqWithOffline(source),
    filters: (again) =>
      hasBuildingFilter(session) && buildings.length > 2
        ? choice({
            id: 'ddFilterBuilding',
            label: 'Building',
            isPlain: true,
            rows: buildings,
            chosen: chosen(),
            textOf: ({ buildingName }) => buildingName,
            choose({ buildingId }) {
              choose(`workorders ${name}`, { buildingId });
              again();
            },
          })
        : undefined,
    arrange(rows) {
      const { buildingId, buildingName } = chosen();
      if (buildingId === '0') return rows;
      return rows.filter((row) => row.buildingName.trim() === buildingName.trim());
    },
    async open({ serviceRequestId: id }) {
      await checkForServerUpdates('workorders');
      // That may take a while, and they may have gone elsewhere.
      if (!signal.aborted) await transition('pageWOEdit', { id });
    },
  };
}

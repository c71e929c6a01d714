/** Any work orders of the organization, picked by the server as the user chooses above the list. */
import { getPartialBuildingList } from '../../../buildings/buildings.ts';
import type { Session } from '../../../core/session/session.ts';
import { choice } from '../../../kit/controls/choice.ts';
import { choicesFor, choose } from '../../../records/list/choices.ts';
import { open } from '../../../records/modules.ts';
import type { WorkOrderRow } from '../../work-order.ts';
import type { ShownRows } from '../shown-rows.ts';
import { ALL, PICKED, requestFor, type Chosen, type PickedName } from './filters.ts';
import { PICKED_ROWS, pickedRows, pickRows } from './rows.ts';

export async function pickedList(name: PickedName, session: Session): Promise<ShownRows> {
  const buildings = [
    { buildingId: '0', buildingName: `-- All ${session.referToBuildingAsPlural} --` },
    ...(await getPartialBuildingList('names')),
  ];
  // The only one needs no choice.
  const first = buildings.length === 2 ? buildings[1]! : buildings[0]!;
  const chosen = (): Chosen =>
    choicesFor(`workorders ${name}`, { ...ALL, building: first.buildingId });
  const read = () => PICKED[name].read(chosen().building, session);
  let filters = await read();
  const request = () => requestFor(chosen(), filters(chosen()));

  return {
    rows: { keys: [PICKED_ROWS], read: async () => pickedRows(request()) },
    renew: () => pickRows(request()),
    arrange: (rows) => rows,
    open: ({ serviceRequestId }: WorkOrderRow) =>
      open('workorders', serviceRequestId, { backHere: true }),
    filters(renew) {
      async function change(changes: Partial<Chosen>): Promise<void> {
        choose(`workorders ${name}`, changes);
        if (changes.building) {
          const { building } = changes;
          const found = await read();
          // Of several choices the last one counts.
          if (building !== chosen().building) return;
          filters = found;
        }
        await renew();
      }
      return [
        buildings.length > 2
          ? choice({
              id: 'ddFilterBuilding',
              label: session.referToBuildingAs,
              isPlain: true,
              rows: buildings,
              chosen: buildings.find(({ buildingId }) => buildingId === chosen().building),
              textOf: ({ buildingName }) => buildingName,
              choose: ({ buildingId: building }) => change({ ...ALL, building }),
            })
          : undefined,
        ...filters(chosen()).map((filter) =>
          choice({
            id: filter.id,
            label: filter.label,
            isPlain: true,
            rows: filter.rows,
            chosen: filter.rows.find(({ id }) => id === chosen()[filter.name]),
            groupOf: ({ category = '' }) => category,
            // A number alone tells nobody what it counts.
            textOf: ({ name }) => (/^\d+$/.test(name) ? `${filter.label} ${name}` : name),
            choose: ({ id }) => change({ ...BELOW[filter.name], [filter.name]: id }),
          }),
        ),
      ];
    },
  };
}

/** What a choice ends: another floor has other suites. */
const BELOW: Partial<Record<keyof Chosen, Partial<Chosen>>> = {
  floor: { suite: '0', location: '0' },
  suite: { location: '0' },
};

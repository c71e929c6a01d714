/** A page of codes to scan with a phone: on machines, on doors, and one that nobody has put up yet. */
import { toString as drawCode } from 'qrcode';
import type { Organization } from './organization.ts';
import type { Client } from './web.ts';

/**
 * A limit for machines and for doors separately, so the page has at most 6 + 6 + 1 = 13 codes.
 */
const SHOWN = 6;

/** Serves it beside the client. */
export function withCodes(client: Client, organization: Organization): Client {
  return async (request, response) => {
    // Only this exact path is answered here. Everything else, the same path with a query included,
    // goes on to the client unchanged.
    if (request.url !== '/codes') return client(request, response);
    // A machine with several codes gets one label for each, and one without any gets none.
    const machines = [...organization.equipment.values()].flatMap(({ codes, name, building }) =>
      codes.map(({ code }) => ({ code, about: `${name}, ${building.name}` })),
    );
    // The lookup relies on every door label naming a building that is in the map; createData makes
    // both from the same buildings.
    const doors = organization.doorLabels.map(({ code, buildingId }) => ({
      code,
      about: `A door in ${organization.buildings.get(buildingId)!.name}`,
    }));
    const labels = [
      ...machines.slice(0, SHOWN),
      ...doors.slice(0, SHOWN),
      { code: 'NEW-0001', about: 'Not put up yet' },
    ];
    // The codes are drawn side by side, but Promise.all keeps the order of the labels: machines,
    // doors, then the unused one.
    const figures = await Promise.all(
      labels.map(async ({ code, about }) => {
        const picture = await drawCode(code, { type: 'svg' });
        return `<figure>${picture}<figcaption><b>${code}</b><br>${about}</figcaption></figure>`;
      }),
    );
    response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' }).end(
      `<!doctype html><title>Codes to scan</title><style>
        body { display: grid; grid-template-columns: repeat(auto-fill, minmax(14rem, 1fr)); gap: 2rem; font: 1rem system-ui; text-align: center }
      </style>${figures.join('')}`,
    );
  };
}

/** A made-up map for the demo: streets, blocks and a river, the same whenever a tile is drawn. */
import type { Client } from './web.ts';

const TILE = /^\/tiles\/(\d+)\/(\d+)\/(\d+)\.svg$/;

/** Serves the tiles beside the client. */
export function withTiles(client: Client): Client {
  return async (request, response) => {
    const [, z, x, y] = TILE.exec(request.url!) ?? [];
    if (!z) return client(request, response);
    response
      .writeHead(200, { 'Content-Type': 'image/svg+xml' })
      .end(draw(Number(z), Number(x), Number(y)));
  };
}

function draw(z: number, x: number, y: number): string {
  const blocks = [0, 64, 128, 192].flatMap((top) =>
    [0, 64, 128, 192].map((left) => {
      const isPark = (x * 7 + y * 13 + left + 3 * top) % 11 === 0;
      return `<rect x="${left + 5}" y="${top + 5}" width="54" height="54" rx="3" fill="${isPark ? '#cfe8cf' : '#e9e6df'}"/>`;
    }),
  );
  const river =
    x % 5 === 2 ? '<path d="M150 0q40 128 0 256h46q40-128 0-256z" fill="#a9cdec"/>' : '';
  return `<svg xmlns="http://www.w3.org/2000/svg" width="256" height="256"><rect width="256" height="256" fill="#fff"/>${blocks.join('')}${river}<text x="8" y="250" font-size="9" fill="#888">${z}/${x}/${y}</text></svg>`;
}

/** `npm start` and, with `--dev`, `npm run dev`: the client and its organization at one address. */
import { createServer } from 'node:http';
import { withCodes } from './codes-page.ts';
import { createOrganization } from './organization.ts';
import { createPushSender } from './push.ts';
import { withTiles } from './tiles.ts';
import { builtClient, configured, liveClient, openSite } from './web.ts';

/**
 * With `||` an empty PORT falls back to 8080 as well, where `??` would turn it into port 0.
 */
const port = Number(process.env['PORT'] || 8080);
/**
 * Made before the client because liveClient needs it in development; openSite then gets the same
 * server.
 */
const server = createServer();
const client = process.argv.includes('--dev') ? await liveClient(server) : builtClient('dist');
/**
 * The organization sends with the same sender whose public key goes into the client's settings, so
 * the subscriptions of phones fit the key.
 */
const push = createPushSender();
const organization = createOrganization({ push });
const settings = { pushKey: push.publicKey, mapTiles: '/tiles/{z}/{x}/{y}.svg' };

try {
  const { address } = await openSite(
    organization,
    withCodes(withTiles(configured(client, settings)), organization),
    port,
    server,
  );
  console.log(`
Vantro is at ${address}

Sample accounts, all with the password demo:
  tech@example.com       a technician
  manager@example.com    may assign work
  vendor@example.com     works for a vendor
  ondemand@example.com   synchronizes on demand

Codes to scan are at ${address}/codes
`);
} catch (error) {
  // Whatever stops the site from opening ends up here, so the text of the error follows the advice
  // about the port.
  console.error(
    `Port ${port} can't be used. Name another one: PORT=8081 npm start\n${String(error)}`,
  );
  process.exit(1);
}

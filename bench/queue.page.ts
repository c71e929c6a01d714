/** The queue: sending beside a bare loop, and storing a call while many or few others wait. */
import { TABLES } from '../src/core/store/database.ts';
import { id, record } from '../src/core/text/decode.ts';
import { setMode } from '../src/core/modes.ts';
import { hasCalls, makeCall } from '../src/core/queue/queue.ts';
import { openQueue } from '../src/core/queue/user-switch.ts';
import { addition } from '../src/core/queue/touched-parts.ts';
import { requestUrl, getPropsReq, type QueuedWrite } from '../src/core/queue/write.ts';
import { encode, getMyWorkOrders } from '../src/core/requests/builders.ts';
import { decodeReply } from '../src/core/requests/reply.ts';
import { makeDirectRequest } from '../src/core/requests/send.ts';
import { getPMO, setPMO } from '../src/core/session/session.ts';
import { provide } from '../src/device/bridge.ts';
import { webServices } from '../src/device/web/services.ts';
import { compare, time, type Figure } from './figure.ts';

const LATENCY = 20;

/** A work order that takes comments. */
let order: string;

/**
 * Each call provides the services anew over the named database, which is how one page works with
 * several queues in turn.
 */
const database = (name: string) => provide(webServices({ database: name, tables: TABLES }));

export async function bench(): Promise<Figure[]> {
  database('sending');
  // Comes before the delay is put into fetch, and before any call of comments, which needs the
  // order found here.
  await logIn();
  const { fetch } = globalThis;
  // Both sides go through this wrapper. The bare loop sends one write after the other, so its 500
  // writes take at least 500 × 20 ms = 10 s.
  globalThis.fetch = async (...request) => {
    await new Promise((arrived) => setTimeout(arrived, LATENCY));
    return fetch(...request);
  };
  // The entries run in this order. keepBeside comes last because it switches the database and
  // leaves the emulated offline mode on.
  return [
    await compare(
      'Send 500 queued writes',
      {
        value: async () => {
          // The writes are stored while offline is emulated, so that the time covers only what
          // follows once the mode is off.
          setMode('emulatedOffline', true);
          await makeCall(comments(500));
          setMode('emulatedOffline', false);
          return time(() => hasCalls());
        },
        baseline: () => time(() => sendBare(comments(500))),
      },
      1,
    ),
    await keepBeside(2000, 10),
  ];
}

async function logIn(): Promise<void> {
  const body = encode({ j_username: 'tech@example.com', j_password: 'demo' });
  const reply = await fetch('/zadader/servlet/login', { method: 'POST', body });
  await setPMO(await reply.json());
  await openQueue({ login: 'tech@example.com', logIn: async () => true });
  const list = await makeDirectRequest(getMyWorkOrders(true));
  // The parentheses make this an assignment to the outer variable; a line that starts with a brace
  // would be a block.
  ({ value: order } = decodeReply(list, ({ data }) =>
    id(record((data as unknown[])[0])['serviceRequestId']),
  ));
}

function comments(count: number): QueuedWrite[] {
  return Array.from({ length: count }, (_, index) =>
    getPropsReq(
      {
        fsbmt: 'submitComment',
        subTT: 'UpdateWO',
        sr: order,
        comment: `no. ${index}`,
        tz: Date.now(),
      },
      { module_name: 'workorders', touches: addition('comment') },
    ),
  );
}

async function sendBare(writes: readonly QueuedWrite[]): Promise<void> {
  const { QTOK } = getPMO();
  for (const [utoken, write] of writes.entries()) {
    // The part before the question mark is the address, and the parameters after it go into the
    // body of the POST.
    const [address = '', body = ''] = requestUrl(write, { utoken }).split('?');
    const answer = await fetch(address, { method: 'POST', headers: { QTOK }, body });
    // Reads the whole answer before the next write goes out, so that only one is ever under way.
    await answer.text();
  }
}

/** Stores one call and the record that it changes, while many others wait and while few do. */
async function keepBeside(many: number, few: number): Promise<Figure> {
  setMode('emulatedOffline', true);
  // Switches to the named database before the clock starts. Each round adds a call, so over 50
  // rounds the few grow from 10 to 60 and the many from 2,000 to 2,050.
  const keepOne = async (name: string) => {
    database(name);
    // The random text makes the record differ from the one stored in the round before.
    return time(() => makeCall(comments(1), [['wo_501_1', Math.random().toString().repeat(50)]]));
  };
  for (const [name, count] of [
    ['many', many],
    ['few', few],
  ] as const) {
    database(name);
    await makeCall(comments(count));
  }
  return compare(
    `Keep a write, ${many} and ${few} waiting`,
    { value: () => keepOne('many'), baseline: () => keepOne('few') },
    49,
  );
}

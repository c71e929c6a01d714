/**
 * For tests in the browser: a client on an empty device of its own, whose user is logged in, in front
 * of a server that the test plays.
 *
 *     const { said } = await startClient({ server: ({ subTT }) => (subTT === 'WOList' ? { data } : {}) });
 */
import { onTestFinished, vi } from 'vitest';
import { openQueue } from '../core/queue/user-switch.ts';
import { setOnline } from '../core/requests/online.ts';
import { clearPMO, setPMO } from '../core/session/session.ts';
import { beginStay, endStay } from '../core/session/stay.ts';
import { TABLES, transact } from '../core/store/database.ts';
import { announce } from '../core/store/store.ts';
import { provide } from '../device/bridge.ts';
import type { PhoneFacts } from '../device/services.ts';
import { webServices } from '../device/web/services.ts';
import { webTransfer } from '../device/web/transfer.ts';

/** The parameters of a request, from its address and its form, and its `QTOK`. */
export type Asked = Readonly<Record<string, string>>;

/** Whether the client only wants to know that the server is there. */
export const isProbe = ({ sr, subTT }: Asked) => sr === '1' || subTT === 'GetBuildingUpdates';

interface TestClient {
  /** The reply to the log-in, except for the user's id; null if nobody is logged in. */
  readonly session?: object | null;
  /** Answers JSON data, a text, a file, an HTTP status, or undefined when there is no network. */
  readonly server?: (asked: Asked, url: string) => unknown;
  /** The button that the user presses in a dialog, from 1. */
  readonly press?: () => number | Promise<number>;
  /** What the phone says of itself. */
  readonly facts?: Partial<PhoneFacts>;
  /** The name of the database, to start again on the same device. */
  readonly database?: string;
}

/** Runs until the test ends. `said` gets the text of each dialog. */
export async function startClient({
  session = {},
  server = () => undefined,
  press = () => 1,
  facts = {},
  database = crypto.randomUUID(),
}: TestClient = {}): Promise<{ readonly said: readonly string[] }> {
  const said: string[] = [];
  const services = webServices({ database, tables: TABLES });
  provide({
    ...services,
    phone: {
      ...services.phone,
      facts: async () => ({ ...(await services.phone.facts()), ...facts }),
    },
    dialogs: {
      alert: async (text) => void said.push(text),
      confirm: async (text) => {
        said.push(text);
        return press();
      },
      dismiss: async () => false,
    },
    transfer: {
      ...webTransfer,
      async upload(url, body, headers, { signal = null }) {
        const answer = await fetch(url, { method: 'POST', headers, body, signal });
        return { status: answer.status, url, body: await answer.text() };
      },
    },
  });
  vi.stubGlobal('fetch', async (url: string, request: RequestInit = {}) => {
    const answer = await unlessAborted(server(readRequest(url, request), url), request.signal);
    if (answer === undefined) throw new TypeError('no network');
    return replyFrom(url, answer);
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  setOnline(true);
  onTestFinished(forgetMemory);
  clearPMO();
  if (!session) return { said };
  await setPMO({ userId: 7, endpoint: 'server.example', ...session });
  beginStay();
  onTestFinished(endStay);
  await openQueue({ login: 'ann@example.com', logIn: async () => true });
  return { said };
}

function unlessAborted<T>(answer: T, signal?: AbortSignal | null): Promise<Awaited<T>> {
  return new Promise((resolve, reject) => {
    const abort = () => reject(signal!.reason as Error);
    if (signal?.aborted) abort();
    signal?.addEventListener('abort', abort);
    Promise.resolve(answer).then(resolve, reject);
  });
}

/** Drops the client's values in memory, as if another window had changed them: the next device is empty. */
async function forgetMemory(): Promise<void> {
  announce(
    await transact(['values'], 'readonly', (transaction) =>
      transaction.objectStore('values').getAllKeys(),
    ),
  );
}

function readRequest(url: string, { body, headers }: RequestInit): Asked {
  const form = body instanceof FormData ? [...body] : new URLSearchParams(body as string);
  const QTOK = new Headers(headers).get('QTOK') ?? '';
  return {
    QTOK,
    ...Object.fromEntries([...new URL(url, location.href).searchParams, ...form]),
  } as Asked;
}

/** A response made by hand has no address. */
function replyFrom(url: string, answer: unknown): Response {
  const [status, body] = typeof answer === 'number' ? [answer, ''] : [200, answer];
  const isReady = typeof body === 'string' || body instanceof Blob;
  const response = new Response(isReady ? body : JSON.stringify(body), { status });
  return Object.defineProperty(response, 'url', { value: url });
}

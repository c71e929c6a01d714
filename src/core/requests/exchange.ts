/** One request to the server and its answer. Only what the server itself says with status 200 counts. */
import { exec } from '../../device/bridge.ts';
import type { Answer } from '../../device/services.ts';
import { Silence } from '../../device/silence.ts';
import { APP_ID, CONST } from '../constants.ts';
import { modes } from '../modes.ts';
import type { RequestProps } from './builders.ts';
import { RequestFailure } from './failure.ts';
import { logRequest } from './request-log.ts';

/** A file takes as long as it needs on a weak network; once nothing moves any more, it has failed. */
const PATIENCE = CONST.ONE_MINUTE;

interface Exchange extends RequestProps {
  readonly timeout: number;
  /** The session token, '' before a login. */
  readonly QTOK: string;
}

export function exchange(props: Exchange, signal?: AbortSignal): Promise<string> {
  const { url, form, patience = PATIENCE, moved } = props;
  const send = () =>
    form
      ? exec('Transfer', 'upload', [url, form, headersOf(props), { patience, signal, moved }])
      : ask(props, signal);
  return take(props, send, signal);
}

export function exchangeFile(url: string, signal?: AbortSignal): Promise<Blob> {
  const fetch = () => exec('Transfer', 'download', [url, { patience: PATIENCE, signal }]);
  return take({ method: 'GET', url }, fetch, signal);
}

async function take<Body>(
  request: RequestProps,
  send: () => Promise<Answer<Body>>,
  signal?: AbortSignal,
): Promise<Body> {
  const close = logRequest(request);
  if (modes.emulatedOffline) {
    close({ failureCause: 'emulatedOffline' });
    throw new RequestFailure('offline');
  }
  try {
    const { status, url, body } = await send();
    close({ status, ...(typeof body === 'string' && { response: body }) });
    // The log-in page of a public network is no word of the server's.
    if (new URL(url).host !== new URL(request.url).host) throw new RequestFailure('offline');
    if (status !== CONST.STATUS_OK) throw new RequestFailure('refused', status);
    return body;
  } catch (error) {
    if (error instanceof RequestFailure) throw error;
    const isLate = error instanceof DOMException && error.name === 'TimeoutError';
    close(isLate ? { failureCause: 'Timeout' } : { status: CONST.STATUS_ERROR });
    signal?.throwIfAborted();
    throw new RequestFailure(isLate ? 'timeout' : 'offline', 0, { cause: error });
  }
}

async function ask(props: Exchange, signal?: AbortSignal): Promise<Answer<string>> {
  const { timeout, begunWithin } = props;
  const beginning = begunWithin ? new Silence(begunWithin) : undefined;
  const signals = [AbortSignal.timeout(timeout), beginning?.signal, signal];
  const ended = AbortSignal.any(signals.flatMap((one) => one ?? []));
  try {
    const answer = await fetch(props.url, {
      method: props.method,
      headers: headersOf(props),
      body: props.data ?? null,
      cache: 'no-store',
      signal: ended,
    });
    beginning?.end();
    return { status: answer.status, url: answer.url, body: await answer.text() };
  } catch (error) {
    ended.throwIfAborted();
    throw error;
  } finally {
    beginning?.end();
  }
}

function headersOf({ QTOK, data }: Exchange): Readonly<Record<string, string>> {
  return {
    'X-QOR-AppId': APP_ID,
    QTOK,
    ...(data !== undefined && { 'Content-Type': 'application/x-www-form-urlencoded' }),
  };
}

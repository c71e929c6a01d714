/** Sends one request. It succeeds only if the server itself replies with status 200. */
import { device } from '../../device/bridge.ts';
import type { Answer } from '../../device/services.ts';
import { IdleTimeout } from '../../device/idle-timeout.ts';
import { APP_ID, CONST } from '../constants.ts';
import { modes } from '../modes.ts';
import type { RequestProps } from './builders.ts';
import { RequestFailure } from './failure.ts';
import { logRequest } from './request-log.ts';

/** A file may take as long as it needs on a weak network, but fails when it stalls for so long. */
const IDLE_TIMEOUT = CONST.ONE_MINUTE;
/** An upload may show no progress for minutes, since browsers count data as sent that still waits in the phone. */
const IDLE_UPLOAD = CONST.FIVE_MINUTES;

interface Exchange extends RequestProps {
  readonly timeout: number;
  /** The session token, '' before a log-in. */
  readonly QTOK: string;
}

export function exchange(props: Exchange, signal?: AbortSignal): Promise<string> {
  const { url, form } = props;
  const send = () =>
    form
      ? device.transfer.upload(url, form, headersOf(props), { idleTimeout: IDLE_UPLOAD, signal })
      : fetchText(props, signal);
  return perform(props, send, signal);
}

export function exchangeFile(url: string, signal?: AbortSignal): Promise<Blob> {
  const send = () => device.transfer.download(url, { idleTimeout: IDLE_TIMEOUT, signal });
  return perform({ method: 'GET', url }, send, signal);
}

/** Logs the request, and turns whatever went wrong into a `RequestFailure`. */
async function perform<Body>(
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
    // A public network has redirected to its own log-in page.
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

async function fetchText(props: Exchange, signal?: AbortSignal): Promise<Answer<string>> {
  const { timeout, firstByteTimeout, priority = 'auto' } = props;
  const firstByte = firstByteTimeout ? new IdleTimeout(firstByteTimeout) : undefined;
  const signals = [AbortSignal.timeout(timeout), firstByte?.signal, signal];
  const aborted = AbortSignal.any(signals.flatMap((one) => one ?? []));
  try {
    const answer = await fetch(props.url, {
      method: props.method,
      headers: headersOf(props),
      body: props.data ?? null,
      // Browsers never keep the answer to a POST. With `no-store` they would also ask a server on another host
      // before each one whether it is allowed.
      cache: props.method === 'GET' ? 'no-store' : 'default',
      priority,
      signal: aborted,
    });
    firstByte?.clear();
    return { status: answer.status, url: answer.url, body: await answer.text() };
  } catch (error) {
    aborted.throwIfAborted();
    throw error;
  } finally {
    firstByte?.clear();
  }
}

function headersOf({ QTOK, data }: Exchange): Readonly<Record<string, string>> {
  return {
    'X-QOR-AppId': APP_ID,
    QTOK,
    ...(data !== undefined && { 'Content-Type': 'application/x-www-form-urlencoded' }),
  };
}

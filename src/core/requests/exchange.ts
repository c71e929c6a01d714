/** One request to the server and its answer. Only what the server itself says with status 200 is a reply. */
import { APP_ID, CONST } from '../constants.ts';
import { modes } from '../modes.ts';
import type { RequestProps } from './builders.ts';
import { RequestFailure } from './failure.ts';
import { logRequest } from './request-log.ts';

export interface Exchange extends RequestProps {
  readonly timeout: number;
  /** The session token, '' before a login. */
  readonly QTOK: string;
}

export async function exchange(props: Exchange, signal?: AbortSignal): Promise<string> {
  const close = logRequest(props);
  if (modes.emulatedOffline) {
    close({ failureCause: 'emulatedOffline' });
    throw new RequestFailure('offline');
  }
  const late = AbortSignal.timeout(props.timeout);
  try {
    const answer = await fetch(props.url, {
      method: props.method,
      headers: headersOf(props),
      body: props.form ?? props.data ?? null,
      cache: 'no-store',
      signal: signal ? AbortSignal.any([signal, late]) : late,
    });
    const response = await answer.text();
    close({ status: answer.status, response });
    // The log-in page of a public network is no word of the server's.
    if (new URL(answer.url).host !== new URL(props.url).host) throw new RequestFailure('offline');
    if (answer.status !== CONST.STATUS_OK) throw new RequestFailure('refused', answer.status);
    return response;
  } catch (error) {
    if (error instanceof RequestFailure) throw error;
    close(late.aborted ? { failureCause: 'Timeout' } : { status: CONST.STATUS_ERROR });
    signal?.throwIfAborted();
    throw new RequestFailure(late.aborted ? 'timeout' : 'offline', 0, { cause: error });
  }
}

function headersOf({ QTOK, data }: Exchange): Headers {
  const headers = new Headers({ 'X-QOR-AppId': APP_ID, QTOK });
  if (data !== undefined) headers.set('Content-Type', 'application/x-www-form-urlencoded');
  return headers;
}

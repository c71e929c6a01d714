/** Asks the server to let a user in. Its answer is a yes, a no with its reason, or no answer at all. */
import { CONST, VERSION } from '../../core/constants.ts';
import { encode, getUrlBase } from '../../core/requests/builders.ts';
import { exchange } from '../../core/requests/exchange.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { defaultEndpoint } from '../../core/session/endpoint.ts';
import { getPMO } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { flag, list, record, text, type Fields } from '../../core/text/decode.ts';
import { exec } from '../../device/bridge.ts';
import { readDeviceId } from '../notifications/subscription.ts';
import type { Credentials } from './credentials.ts';

/** The server's no; the message is what it tells the user. */
export class LoginRefused extends Error {}

export async function callLogin(
  { user, password }: Credentials,
  signal?: AbortSignal,
): Promise<Fields> {
  // Always at the same door: only there is it known where an organization has moved.
  const url = `${getUrlBase(defaultEndpoint())}login`;
  const [{ platform, osVersion, model, uid }, deviceId] = await Promise.all([
    exec('Device', 'facts', []),
    readDeviceId(),
  ]);
  // The door may be another server: what it answers says nothing of the one that is worked with.
  const reply = await exchange(
    {
      method: 'POST',
      url,
      data: encode({
        json: 'T',
        j_username: user,
        j_password: password,
        j_deviceId: deviceId,
        j_devicePlatform: platform,
        j_deviceVerson: osVersion,
        j_deviceName: model,
        j_uniqueId: uid,
        j_qorVersion: VERSION,
        tz: Date.now(),
      }),
      timeout: CONST.TEN_SECONDS,
      QTOK: getPMO().QTOK,
    },
    signal,
  );
  const fields = readLoginReply(reply);
  if (flag(fields['success'])) return fields;
  const { message } = fields;
  const [reason] = list(message, (line) => text(line));
  throw new LoginRefused(reason || text(message) || STRINGS.LOGIN_ERROR_TRY_AGAIN);
}

/** An error page is no answer. Some servers leave backslashes as they are, which is no JSON. */
export function readLoginReply(reply: string): Fields {
  const escaped = reply.replaceAll('\\', '\\\\').replaceAll('\\\\"', '\\"');
  for (const json of [reply, escaped]) {
    try {
      const fields = record(JSON.parse(json));
      if ('success' in fields) return fields;
    } catch {
      // The other reading may do.
    }
  }
  throw new RequestFailure('unreadable');
}

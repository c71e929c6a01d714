/** Asks the server to let a user in. Its answer is a yes, a no with its reason, or no answer at all. */
import { CONST, VERSION } from '../../core/constants.ts';
import { encode, getUrlBase } from '../../core/requests/builders.ts';
import { exchange } from '../../core/requests/exchange.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { parse } from '../../core/requests/json.ts';
import { defaultEndpoint } from '../../core/session/endpoint.ts';
import { getPMO } from '../../core/session/session.ts';
import { NOBODY } from '../../core/session/session-decode.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { flag, id, list, record, text, type Fields } from '../../core/text/decode.ts';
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
      timeout: CONST.HALF_MINUTE,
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

/** An error page is no answer, nor is a yes that doesn't say whom the server has let in. */
export function readLoginReply(reply: string): Fields {
  const fields = record(parse(reply));
  const isNobody = (id(fields['userId']) || NOBODY) === NOBODY;
  if (!('success' in fields) || (flag(fields['success']) && isNobody)) {
    throw new RequestFailure('unreadable');
  }
  return fields;
}

/**
 * The log-in request. Throws `LoginRefused` if the server refuses, and `RequestFailure` if it gives no
 * answer.
 */
import { CONST, VERSION } from '../../core/constants.ts';
import { encode, getUrlBase } from '../../core/requests/builders.ts';
import { exchange } from '../../core/requests/exchange.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { parse } from '../../core/requests/json.ts';
import { isDenied } from '../../core/requests/verdict.ts';
import { defaultEndpoint } from '../../core/session/endpoint.ts';
import { getPMO } from '../../core/session/session.ts';
import { NOBODY } from '../../core/session/session-decode.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { flag, id, listOfTexts, record, type Fields } from '../../core/text/decode.ts';
import { device } from '../../device/bridge.ts';
import { readDeviceId } from '../notifications/subscription.ts';
import type { Credentials } from './credentials.ts';

/** The server has refused the log-in. The message is for the user. */
export class LoginRefused extends Error {}

export async function callLogin(
  { user, password }: Credentials,
  signal?: AbortSignal,
): Promise<Fields> {
  // Only the default server knows where an organization has moved, so it is always asked first.
  const url = `${getUrlBase(defaultEndpoint())}login`;
  const [{ platform, osVersion, model, uid }, deviceId] = await Promise.all([
    device.phone.facts(),
    readDeviceId(),
  ]);
  // That may not be the user's own server, so its answer doesn't count for whether the client is online.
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
  const [reason = STRINGS.LOGIN_ERROR_TRY_AGAIN] = listOfTexts(fields['message']);
  throw new LoginRefused(reason);
}

/** Throws for an error page, and for a success that doesn't say which user has logged in. */
export function readLoginReply(reply: string): Fields {
  const fields = record(parse(reply));
  const isNobody = (id(fields['userId']) || NOBODY) === NOBODY;
  if (!isDenied(fields) && (!flag(fields['success']) || isNobody)) {
    throw new RequestFailure('unreadable');
  }
  return fields;
}

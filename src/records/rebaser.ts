/**
 * Lets the queue rebase the changes of a kind of record: says how the record's present values are read, and
 * which of them a change sends.
 */
import { CONST } from '../core/constants.ts';
import type { Rebaser } from '../core/queue/sending/rebase.ts';
import { getReadReq, type Parameters, type RequestProps } from '../core/requests/builders.ts';
import { list, type Fields } from '../core/text/decode.ts';
import { hasId, isPlaceholder, referenceParameters, serviceRequest } from './reference.ts';
import type { Editable, Rebasing } from './save.ts';

interface Asked<T extends Editable> extends Rebasing<T> {
  readonly isOpen?: (record: T) => boolean;
}

/** For a kind whose records are service requests; `parameters` are those of the read, except the id. */
export const serviceRequestRebaser = <T extends Editable>(
  kind: Asked<T> & { readonly decode: (value: unknown) => T },
  parameters: Parameters,
): Rebaser =>
  rebaserOf(
    kind,
    (id) => getReadReq({ ...parameters, ...referenceParameters(serviceRequest(id)) }),
    ({ data }) => list(data, kind.decode),
  );

export function rebaserOf<T extends Editable>(
  { fullParameters = {}, compareOnly = [], merge, isOpen = () => true, conflict }: Asked<T>,
  request: (id: string) => RequestProps,
  recordsIn: (reply: Fields) => readonly T[],
): Rebaser {
  const find = (reply: Fields, id: string) => recordsIn(reply).find((one) => hasId(one, id));
  return {
    compareOnly,
    ...(merge && { merge }),
    request: (id) => ({ ...request(id), timeout: CONST.HALF_MINUTE }),
    // Of a record that was created here, the reply may not tell the placeholder.
    isMissing: (reply, id) => !isPlaceholder(id) && !find(reply, id),
    parametersFrom(reply, id, own) {
      const found = find(reply, id);
      return found && fullParameters[own['fsbmt'] as keyof typeof fullParameters]?.(found, own);
    },
    conflict(reply, id, write) {
      const found = find(reply, id);
      return found && conflict?.(found, write);
    },
    isClosed(reply, id) {
      const found = find(reply, id);
      return found !== undefined && !isOpen(found);
    },
  };
}

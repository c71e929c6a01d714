/**
 * Some calls send more of a record than the user has changed. While such a call waits, colleagues may change
 * the rest. So the record is read right before the call is sent, and the call rebased: the server's present
 * values, with the user's own changes on top.
 */
import { CONST } from '../../constants.ts';
import { isRecent } from '../../recent.ts';
import type { Parameters, RequestProps } from '../../requests/builders.ts';
import { parse } from '../../requests/json.ts';
import { record, type Fields } from '../../text/decode.ts';
import { timeOf, type QueuedWrite } from '../write.ts';

export interface Rebaser {
  /** Reads the record with this id. */
  readonly request: (id: string, base: Parameters) => RequestProps;
  /** The call's parameters with the values of the server's record; undefined if the reply doesn't have it. */
  readonly parametersFrom: (reply: Fields, id: string, own: Parameters) => Parameters | undefined;
  /**
   * Replaces `mergeChanges` where parameters can't be merged one by one, such as those numbered by their
   * place in a list. Undefined if nothing is left to send.
   */
  readonly merge?: (
    server: Parameters,
    base: Parameters,
    own: Parameters,
  ) => Parameters | undefined;
  /** Parameters that are only compared, and never sent. */
  readonly compareOnly?: readonly string[];
  /** Whether the server's record is closed: lost updates of it are not repaired. */
  readonly isClosed?: (reply: Fields, id: string) => boolean;
  /** Called with the server's record before the call is sent, for what follows from it elsewhere. */
  readonly onServerRecord?: (reply: Fields, base: Parameters, own: Parameters) => Promise<void>;
}

const kinds = new Map<string, () => Promise<Rebaser>>();

/** `kind` is the first word of the records' store keys, such as `equipment` in `equipment_501_71`. */
export function registerRebaser(kind: string, load: () => Promise<Rebaser>): void {
  kinds.set(kind, load);
}

/** Throws if nobody has registered one: without a rebase, changes would overwrite those of colleagues. */
export function requireRebaser(recordKey: string): void {
  const [kind = ''] = recordKey.split('_');
  if (!kinds.has(kind)) throw new Error(`Nobody has called registerRebaser('${kind}', …).`);
}

interface RebaseRequest {
  readonly request: RequestProps;
  /** The reply, if the same was read a moment ago. */
  readonly known?: { readonly verdict: 'accepted'; readonly reply: string };
  /** The rebased call; unchanged if the server has no such record, undefined if nothing is left to send. */
  readonly complete: (reply: string) => Promise<QueuedWrite | undefined>;
}

/** One reply serves all calls of one tap that read the same, such as those for the days of a week. */
let last = { tap: 0, address: '', recordKey: '', at: 0, reply: '' };

/** Undefined for a call that sends only what the user has changed. */
export async function prepareRebase(write: QueuedWrite): Promise<RebaseRequest | undefined> {
  const { base, target, recordKey = '', parameters } = write;
  const [kind = '', user = '', id = ''] = recordKey.split('_');
  const load = base && kinds.get(kind);
  if (!load) return undefined;
  const rebaser = await load();
  const { request: toRequest, parametersFrom, merge = mergeChanges, onServerRecord } = rebaser;
  const request = toRequest(id, base);
  const isKnown =
    last.tap === timeOf(write) &&
    last.address === request.url &&
    last.recordKey.startsWith(`${kind}_${user}_`) &&
    // The record itself has changed since, by the call before this one.
    last.recordKey !== recordKey &&
    isRecent(last.at, CONST.HALF_MINUTE);
  return {
    request,
    ...(isKnown && { known: { verdict: 'accepted', reply: last.reply } }),
    async complete(reply) {
      const fields = record(parse(reply));
      if (!isKnown) {
        last = {
          tap: timeOf(write),
          address: request.url,
          recordKey,
          at: Date.now(),
          reply,
        };
        await onServerRecord?.(fields, base, parameters);
      }
      const server = parametersFrom(fields, id, parameters);
      if (write.reapply)
        return server && !rebaser.isClosed?.(fields, id)
          ? repair(write, rebaser, server)
          : undefined;
      if (!server) return write;
      const merged = merge(server, base, parameters);
      const mergedTarget = target && merge(server, base, target);
      return (
        merged && {
          ...write,
          parameters: withoutCompareOnly(merged, rebaser),
          base: server,
          ...(mergedTarget && { target: mergedTarget }),
        }
      );
    },
  };
}

const withoutCompareOnly = (parameters: Parameters, { compareOnly = [] }: Rebaser): Parameters =>
  Object.fromEntries(Object.entries(parameters).filter(([name]) => !compareOnly.includes(name)));

/**
 * Repairs a lost update: sends the user's values again where the server has the old ones back. Undefined if
 * it has none of them.
 */
function repair(
  { base = {}, reapply = {}, ...write }: QueuedWrite,
  rebaser: Rebaser,
  server: Parameters,
): QueuedWrite | undefined {
  const { merge = mergeChanges, compareOnly = [] } = rebaser;
  const differs = (one: Parameters) => (name: string) => String(one[name]) !== String(server[name]);
  if (compareOnly.some(differs(base))) return undefined;
  const merged = merge(reapply, base, server) ?? server;
  if (!Object.keys({ ...merged, ...server }).some(differs(merged))) return undefined;
  return { ...write, parameters: { ...write.parameters, ...withoutCompareOnly(merged, rebaser) } };
}

/**
 * A three-way merge: the user's value where it differs from `base`, even if it was removed, else the
 * server's.
 */
export function mergeChanges(server: Parameters, base: Parameters, own: Parameters): Parameters {
  const names = [...new Set([...Object.keys(own), ...Object.keys(server)])];
  const all = names.map((name) => {
    const isChangedByUser = String(own[name]) !== String(base[name]);
    return [name, (isChangedByUser ? own : server)[name]] as const;
  });
  return Object.fromEntries(all.filter(([, value]) => value !== undefined)) as Parameters;
}

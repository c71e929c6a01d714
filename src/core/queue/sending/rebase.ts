/**
 * Some calls tell the server all of something, although the user has changed only some of it. While such
 * a call waits in a basement, colleagues may change the rest: that is told as the server has it by then.
 */
import { CONST } from '../../constants.ts';
import { isRecent } from '../../recent.ts';
import type { Parameters, RequestProps } from '../../requests/builders.ts';
import { parse } from '../../requests/json.ts';
import { record, type Fields } from '../../text/decode.ts';
import { timeOf, type QueuedWrite } from '../write.ts';

export interface Rebaser {
  /** Asks for the record with this id; `base` as the call has it. */
  readonly request: (id: string, base: Parameters) => RequestProps;
  /** What the call would tell if the user had changed nothing; undefined where there is no such record. */
  readonly parametersFrom: (reply: Fields, id: string, own: Parameters) => Parameters | undefined;
  /**
   * For values that can't be compared one by one, such as those that the server knows by their place:
   * `mergeChanges`. Undefined when nothing is left to tell.
   */
  readonly merge?: (
    server: Parameters,
    base: Parameters,
    own: Parameters,
  ) => Parameters | undefined;
  /** Names of what only helps to compare values: the server isn't told. */
  readonly compareOnly?: readonly string[];
  /** Whether the record is over: nothing is told of it again. */
  readonly isClosed?: (reply: Fields, id: string) => boolean;
  /** What follows from an answer for other records, before anything is told. */
  readonly onServerRecord?: (reply: Fields, base: Parameters, own: Parameters) => Promise<void>;
}

const kinds = new Map<string, () => Promise<Rebaser>>();

/** For the records that are kept under such a key as `equipment_501_71`, by its first word. */
export function registerRebaser(kind: string, load: () => Promise<Rebaser>): void {
  kinds.set(kind, load);
}

/** Fails for a kind that can't be asked for the rest: its changes would take back what colleagues enter. */
export function requireRebaser(recordKey: string): void {
  const [kind = ''] = recordKey.split('_');
  if (!kinds.has(kind)) throw new Error(`Nobody has called registerRebaser('${kind}', …).`);
}

/** What the server is asked before the call goes out, and what the call tells then. */
interface RebaseRequest {
  readonly request: RequestProps;
  /** It has been answered just now. */
  readonly known?: { readonly verdict: 'accepted'; readonly reply: string };
  /** The call as it is where the server has no such record; undefined when others have told all of it. */
  readonly complete: (reply: string) => Promise<QueuedWrite | undefined>;
}

/** The last answer holds for all records that one tap asks the same about, such as the days of a week. */
let last = { tap: 0, address: '', about: '', at: 0, reply: '' };

/** Undefined for a call that tells nothing but what the user has changed. */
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
    last.about.startsWith(`${kind}_${user}_`) &&
    // Of that one something has been told since.
    last.about !== recordKey &&
    isRecent(last.at, CONST.HALF_MINUTE);
  return {
    request,
    ...(isKnown && { known: { verdict: 'accepted', reply: last.reply } }),
    async complete(reply) {
      const sent = record(parse(reply));
      if (!isKnown) {
        last = {
          tap: timeOf(write),
          address: request.url,
          about: recordKey,
          at: Date.now(),
          reply,
        };
        await onServerRecord?.(sent, base, parameters);
      }
      const server = parametersFrom(sent, id, parameters);
      if (write.reapply)
        return server && !rebaser.isClosed?.(sent, id) ? repair(write, rebaser, server) : undefined;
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

const withoutCompareOnly = (told: Parameters, { compareOnly = [] }: Rebaser): Parameters =>
  Object.fromEntries(Object.entries(told).filter(([name]) => !compareOnly.includes(name)));

/** Sends the user's values again where the server has those from before them; any other value stays. Undefined if there are none. */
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

/** The server's values, with the user's own changes on top: all that differs from `base`, also what they have taken away. */
export function mergeChanges(server: Parameters, base: Parameters, own: Parameters): Parameters {
  const names = [...new Set([...Object.keys(own), ...Object.keys(server)])];
  const all = names.map((name) => {
    const isChangedByUser = String(own[name]) !== String(base[name]);
    return [name, (isChangedByUser ? own : server)[name]] as const;
  });
  return Object.fromEntries(all.filter(([, value]) => value !== undefined)) as Parameters;
}

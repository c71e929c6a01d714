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
import { CLOSE } from '../touched-parts.ts';
import { timeOf, type QueuedWrite } from '../write.ts';
import { mergeChanges, restore, split, type Merge } from './merge.ts';

export interface Rebaser {
  /** Reads the record with this id. */
  readonly request: (id: string, base: Parameters) => RequestProps;
  /**
   * Whether the reply lacks the record, or what the call needs of it. A server in trouble may do so for a moment:
   * it is asked again, since the call would overwrite what colleagues have changed.
   */
  readonly isMissing?: (reply: Fields, id: string, base: Parameters) => boolean;
  /** The call's parameters with the values of the server's record; undefined if it doesn't have them. */
  readonly parametersFrom: (reply: Fields, id: string, own: Parameters) => Parameters | undefined;
  /**
   * Replaces `mergeChanges` where parameters can't be merged one by one, such as those numbered by their
   * place in a list.
   */
  readonly merge?: Merge;
  /** Parameters that are only compared, and never sent. */
  readonly compareOnly?: readonly string[];
  /** Whether the server's record is closed: lost updates of it are not repaired. */
  readonly isClosed?: (reply: Fields, id: string) => boolean;
  /** What others have decided since, if the user's own decision no longer holds. */
  readonly conflict?: (reply: Fields, id: string, write: QueuedWrite) => Conflict | undefined;
  /** Called with the server's record before the call is sent, for what follows from it elsewhere. */
  readonly onServerRecord?: (reply: Fields, base: Parameters, own: Parameters) => Promise<void>;
}

/** Others have decided about a record while the user's decision waited. */
export interface Conflict {
  /** Who has the record by now, or that it was closed. */
  readonly words: string;
  /** They have decided the same, or an earlier answer was lost: nothing is left to send. */
  readonly isSettled?: boolean;
}

/** What becomes of a call once the server's record is known. */
type Rebased =
  /** Undefined if nothing is left to send. */
  | { readonly write: QueuedWrite | undefined }
  /** It isn't sent. */
  | { readonly conflict: 'drop' | Conflict }
  | { readonly isMissing: true };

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
  readonly known: { readonly verdict: 'accepted'; readonly reply: string } | undefined;
  readonly complete: (reply: string) => Promise<Rebased>;
}

/** One reply serves all calls of one tap that read the same, such as those for the days of a week. */
let last = { tap: 0, address: '', recordKey: '', at: 0, reply: '' };

/** The last reply, if it serves this call, too. */
function knownReply(write: QueuedWrite, address: string): RebaseRequest['known'] {
  const { recordKey = '' } = write;
  const [kind = '', user = ''] = recordKey.split('_');
  const isKnown =
    last.tap === timeOf(write) &&
    last.address === address &&
    last.recordKey.startsWith(`${kind}_${user}_`) &&
    // The record itself has changed since, by the call before this one.
    last.recordKey !== recordKey &&
    isRecent(last.at, CONST.HALF_MINUTE);
  return isKnown ? { verdict: 'accepted', reply: last.reply } : undefined;
}

/**
 * Undefined for a call that sends only what the user has changed. `made` is the same as its author has made it,
 * on top of changes that were refused since. With `ignoresConflicts` they have decided once more.
 */
export async function prepareRebase(
  write: QueuedWrite,
  made = write,
  ignoresConflicts = false,
): Promise<RebaseRequest | undefined> {
  const { base, recordKey = '', parameters, onConflict } = write;
  const [kind = '', , id = ''] = recordKey.split('_');
  const load = base && kinds.get(kind);
  if (!load) return undefined;
  const rebaser = await load();
  const { parametersFrom } = rebaser;
  const request = rebaser.request(id, base);
  const known = knownReply(write, request.url);
  return {
    request,
    known,
    async complete(reply) {
      const fields = record(parse(reply));
      if (rebaser.isMissing?.(fields, id, base)) {
        // What follows a closing, such as its hours, may find no record: some servers give away only open ones.
        return write.dependsOn?.includes(CLOSE) ? { write } : { isMissing: true };
      }
      if (!known) {
        last = { tap: timeOf(write), address: request.url, recordKey, at: Date.now(), reply };
        await rebaser.onServerRecord?.(fields, base, parameters);
      }
      const server = parametersFrom(fields, id, parameters);
      if (!server) return { write };
      // The server may have what the author saw, or what was there before their refused changes.
      const conflict = rebaser.conflict?.(fields, id, made) && rebaser.conflict(fields, id, write);
      if (conflict?.isSettled) return { write: undefined };
      if (conflict && onConflict === 'drop') return { conflict: 'drop' };
      if (conflict && typeof onConflict === 'object') {
        const present = parametersFrom(fields, id, onConflict) ?? {};
        const instead = { ...onConflict, ...withoutCompareOnly(present, rebaser) };
        return { write: { ...write, parameters: instead } };
      }
      if (conflict && !ignoresConflicts) return { conflict };
      // What its author saw, since something may have been added to that.
      const [, seen] = split(made.base, rebaser.compareOnly);
      return { write: putOnTop(server, { ...write, base }, seen, rebaser) };
    },
  };
}

/** The call with the user's changes on top of the server's values; undefined if nothing is left to send. */
function putOnTop(
  server: Parameters,
  { base, ...write }: QueuedWrite & { readonly base: Parameters },
  seen: Parameters,
  rebaser: Rebaser,
): QueuedWrite | undefined {
  const { merge = mergeChanges } = rebaser;
  const { target } = write;
  const merged = merge(server, base, { ...seen, ...write.parameters });
  if (!merged) return undefined;
  const mergedTarget = target && merge(server, base, target);
  return {
    ...write,
    parameters: withoutCompareOnly(merged, rebaser),
    base: server,
    ...(mergedTarget && { target: mergedTarget }),
  };
}

/**
 * For a change that the server has accepted: how to read the record, and what to send again if its values
 * were overwritten with those of `base`.
 */
export async function prepareRepair({ target, ...write }: QueuedWrite) {
  const { base, recordKey = '' } = write;
  const [kind = '', , id = ''] = recordKey.split('_');
  const rebaser = await kinds.get(kind)?.();
  if (!rebaser || !base || !target) return undefined;
  return {
    request: rebaser.request(id, base),
    repair(reply: string): QueuedWrite | undefined {
      const fields = record(parse(reply));
      const server = rebaser.parametersFrom(fields, id, write.parameters);
      if (!server || rebaser.isClosed?.(fields, id)) return undefined;
      const isOther = (name: string) => String(base[name]) !== String(server[name]);
      if (rebaser.compareOnly?.some(isOther)) return undefined;
      const restored = restore(server, base, target, rebaser.merge);
      if (!restored) return undefined;
      // A value that is absent by now, such as a tick that a colleague has removed, must not be sent again.
      const [others] = split(write.parameters, Object.keys({ ...base, ...target }));
      const parameters = { ...others, ...withoutCompareOnly(restored, rebaser) };
      return { ...write, parameters, base: server };
    },
  };
}

const withoutCompareOnly = (parameters: Parameters, { compareOnly }: Rebaser): Parameters =>
  split(parameters, compareOnly)[0];

/**
 * One run of loading, for one user at one server. Loaders do their work through it and leave the
 * policy to it: how often a request is tried, whether it waits for the network, who hears of it.
 */
import { CONST } from '../../core/constants.ts';
import type { Fields } from '../../core/text/decode.ts';
import type { RequestProps } from '../../core/requests/builders.ts';
import type { RequestFailure } from '../../core/requests/failure.ts';
import { getIsOnline } from '../../core/requests/online.ts';
import { beginRead, makeUpdateRequest, storeUnlessWritten } from '../../core/reads/reads.ts';
import { decodeReply } from '../../core/requests/reply.ts';
import { getPMO, type Session } from '../../core/session/session.ts';
import { stay } from '../../core/session/stay.ts';
import type { Steps } from '../../core/store/store.ts';
import { LoadFailure } from './failure.ts';
import { pause } from './pause.ts';

interface Policy {
  /** Waits for the server when there is no network, and uses up no try meanwhile. */
  readonly patient?: boolean;
  /** Reads all, whatever is stored. */
  readonly anew?: boolean;
}

const POLICIES = {
  first: { patient: true },
  resync: { patient: true, anew: true },
  upgrade: { patient: true },
  background: {},
  ondemand: {},
  screen: {},
  reload: { anew: true },
} as const satisfies Record<string, Policy>;

export type RunKind = keyof typeof POLICIES;

export interface Progress {
  readonly text: string;
  readonly done?: number;
  readonly total?: number;
}

export interface Watcher {
  progress?(progress: Progress): void;
  /** The run waits for the server, or goes on. */
  waiting?(waiting: boolean): void;
}

export interface Reply<T> {
  /** As the server sent it. */
  readonly text: string;
  readonly value: T;
}

export interface Run {
  readonly kind: RunKind;
  readonly anew: boolean;
  readonly session: Session;
  readonly signal: AbortSignal;
  progress(text: string, done?: number, total?: number): void;
  /** Done once the server can be reached. */
  reachServer(): Promise<void>;
  /**
   * Reads what `decode` can make something of; undefined stands for a reply of the wrong shape.
   * `subject` names it to the user should it fail for the last time.
   */
  read<T>(
    request: RequestProps,
    subject: string,
    decode: (fields: Fields) => T | undefined,
  ): Promise<Reply<T>>;
  /**
   * Stores what was read, each group of values whole or not at all: what the user has changed since
   * the run began to read is newer and stays. Answers which groups were stored.
   */
  store(...groups: readonly Steps[]): Promise<boolean[]>;
}

/** Does the work for the user who is here now. The signal ends it early, as their log-out does. */
export async function startRun<T>(
  kind: RunKind,
  work: (run: Run) => Promise<T>,
  { signal, watcher = {} }: { signal?: AbortSignal; watcher?: Watcher } = {},
): Promise<T> {
  const session = getPMO();
  const { patient, anew = false }: Policy = POLICIES[kind];
  const over = new AbortController();
  const ended = AbortSignal.any([stay(), over.signal, ...(signal ? [signal] : [])]);

  let since: Promise<number> | undefined;
  let server: Promise<void> | undefined;
  async function serverAnswers(): Promise<void> {
    watcher.waiting?.(true);
    while (!(await getIsOnline(true))) await pause(CONST.FIVE_SECONDS, ended);
    watcher.waiting?.(false);
    server = undefined;
  }

  const run: Run = {
    kind,
    anew,
    session,
    signal: ended,
    progress(text, done, total) {
      watcher.progress?.({
        text,
        ...(done !== undefined && total !== undefined && { done, total }),
      });
    },
    async reachServer() {
      if (!(await getIsOnline())) await (server ??= serverAnswers());
    },
    async read(request, subject, decode) {
      await (since ??= beginRead());
      for (let attempt = 1; ;) {
        let text = '';
        let failure: unknown;
        try {
          text = await makeUpdateRequest(request, ended);
          return { text, value: decodeReply(text, decode) };
        } catch (error) {
          ended.throwIfAborted();
          failure = error;
        }
        const { reason } = failure as RequestFailure;
        const isLost = (reason === 'offline' || reason === 'timeout') && !(await getIsOnline());
        if (isLost && patient) {
          await run.reachServer();
          continue;
        }
        if (isLost || attempt === CONST.RETRY) {
          throw new LoadFailure(subject, reason === 'unreadable' ? text : undefined, failure);
        }
        attempt += 1;
        run.progress(`Retry attempt ${attempt}`);
        await pause(CONST.THREE_SECONDS, ended);
      }
    },
    async store(...groups) {
      const began = await (since ??= beginRead());
      // Once another user is here, keys may be theirs.
      ended.throwIfAborted();
      return storeUnlessWritten(began, ...groups);
    },
  };
  try {
    return await work(run);
  } finally {
    over.abort();
  }
}

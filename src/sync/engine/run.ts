/**
 * The one way to read from the server, for the user who is here and for as long as they stay. Loads,
 * lists and single records all take it and leave the policy to it: how often a request is tried,
 * whether it waits for the network, who hears of it. What is stored never takes back a change that
 * the user has made since the run began to read.
 *
 *     await startRun('list', async (run) => {
 *       const { value, text } = await run.read(getMyWorkOrders(true), 'Work Orders.', decodeList);
 *       await run.store([[key, text]]);
 *     });
 */
import { CONST } from '../../core/constants.ts';
import { logError } from '../../core/errors.ts';
import { pMap } from '../../core/p-map.ts';
import { LoadFailure } from '../../core/reads/failure.ts';
import {
  beginRead,
  makeUpdateRequest,
  storeUnlessWritten,
  type Group,
} from '../../core/reads/reads.ts';
import { getUrlBase, type RequestProps } from '../../core/requests/builders.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { getIsOnline, probeServer } from '../../core/requests/online.ts';
import { decodeReply, type Reply } from '../../core/requests/reply.ts';
import { getPMO, type Session } from '../../core/session/session.ts';
import { stay } from '../../core/session/stay.ts';
import { isStorageFull } from '../../core/store/try-store.ts';
import type { Fields } from '../../core/text/decode.ts';
import { recordFailure } from './failure-log.ts';
import { lanes } from './lanes.ts';
import { pause } from './pause.ts';

interface Policy {
  /** Waits for the server while there is no network, and looks for it after so many milliseconds. */
  readonly patience?: number;
  /** Reads all, whatever is stored. */
  readonly anew?: boolean;
  /** How often a request is made that the server answers with nothing of use. */
  readonly tries?: number;
}

const POLICIES = {
  first: { patience: CONST.FIVE_SECONDS },
  resync: { patience: CONST.FIVE_SECONDS, anew: true },
  upgrade: { patience: CONST.HALF_MINUTE },
  background: { patience: CONST.HALF_MINUTE },
  ondemand: {},
  reload: { anew: true },
  list: {},
  record: { tries: 1 },
  poll: { tries: 1 },
} as const satisfies Record<string, Policy>;

export type RunKind = keyof typeof POLICIES;

/** Those that read what is on screen. */
const READS: readonly RunKind[] = ['list', 'record', 'poll'];
let loads = 0;

/** Whether more is under way than to read what is on screen. */
export function isLoading(): boolean {
  return loads > 0;
}

export interface Progress {
  readonly text: string;
  readonly done?: number;
  readonly total?: number;
}

export interface Watcher {
  progress?(progress: Progress): void;
  /** The run waits for the server, or goes on. */
  waiting?(waiting: boolean): void;
  /** Something could not be had, and was passed over. */
  missed?(failure: unknown): void;
  /** What came says too little to count as an answer. */
  doubted?(): void;
}

/** What holds for one kind of data in a run that brings several. */
export interface RunPart extends Pick<Watcher, 'progress' | 'missed'> {
  /** Others wait behind it, and can go on without: the server has half a minute to begin each answer. */
  readonly isOptional?: boolean;
}

export interface Run {
  readonly kind: RunKind;
  readonly anew: boolean;
  readonly session: Session;
  readonly signal: AbortSignal;
  /** When it has last asked for something, by the clock of this page; each part has a time of its own. */
  readonly asked: number;
  progress(text: string, done?: number, total?: number): void;
  /** The same run, as one of its parts has it. */
  part(part: RunPart): Run;
  /** Says that what came is to be asked for again at the next occasion. */
  doubt(): void;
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
   * Done although the work fails, be it for what the server can't give while it gives other things, or
   * for a fault of our own; the support finds out what it was.
   */
  skipOnFailure(work: Promise<unknown>): Promise<void>;
  /**
   * Does the work for all elements, eighteen at a time, and says how many are done. One that the
   * server can't give is passed over, and so are all that are left once it answers none of them in
   * time. Whatever goes on beside it, no more requests are on their way.
   */
  each<T>(
    doing: string,
    elements: readonly T[],
    work: (element: T, index: number) => Promise<unknown>,
  ): Promise<void>;
  /**
   * Stores what was read, each group of values whole or not at all: what the user has changed since
   * the run began to read is newer and stays.
   */
  store(...groups: readonly Group[]): Promise<void>;
}

/** Does the work for the user who is here now. The signal ends it early, as their log-out does. */
export async function startRun<T>(
  kind: RunKind,
  work: (run: Run) => Promise<T>,
  { signal, watcher = {} }: { signal?: AbortSignal; watcher?: Watcher } = {},
): Promise<T> {
  const session = getPMO();
  const { patience, anew = false, tries = CONST.RETRY }: Policy = POLICIES[kind];
  const controller = new AbortController();
  const ended = AbortSignal.any([stay(), controller.signal, ...(signal ? [signal] : [])]);

  let since: Promise<number> | undefined;
  let server: Promise<void> | undefined;
  async function serverAnswers(): Promise<void> {
    watcher.waiting?.(true);
    while (!(await getIsOnline(true))) await pause(patience ?? CONST.FIVE_SECONDS, ended);
    watcher.waiting?.(false);
    server = undefined;
  }

  /** Whether the server gives other things; whoever has the patience waits until it can be asked. */
  async function givesOthers(): Promise<boolean> {
    const verdict = await probeServer();
    const isAway = verdict === 'no network' || verdict === 'trouble';
    if (!patience || !isAway) return verdict === 'accepted';
    await (server ??= serverAnswers());
    return givesOthers();
  }

  const send = lanes(CONST.ASYNC_LIMIT);
  const runOf = (part: RunPart, asked = 0): Run => {
    const run: Run = {
      kind,
      anew,
      session,
      signal: ended,
      get asked() {
        return asked;
      },
      progress(text, done, total) {
        part.progress?.({
          text,
          ...(done !== undefined && total !== undefined && { done, total }),
        });
      },
      part: (changes) => runOf({ ...part, ...changes }, asked),
      doubt: () => watcher.doubted?.(),
      async reachServer() {
        if (!(await getIsOnline())) await (server ??= serverAnswers());
      },
      async read(request, subject, decode) {
        await (since ??= beginRead());
        let started = 0;
        const ask = () => {
          started = Date.now();
          asked = performance.now();
          // The organization may have moved since.
          const url = request.url.replace(getUrlBase(session), getUrlBase());
          const limit = part.isOptional && { firstByteTimeout: CONST.HALF_MINUTE };
          return makeUpdateRequest({ ...request, ...limit, url }, ended);
        };
        for (let tried = 1; ; tried += 1) {
          let reply = '';
          let failure: RequestFailure;
          try {
            reply = await send(ask);
            return decodeReply(reply, decode);
          } catch (error) {
            ended.throwIfAborted();
            if (!(error instanceof RequestFailure)) {
              // No other answer would help: the fault is ours.
              logError(error);
              throw new LoadFailure(subject, error, reply);
            }
            failure = error;
          }
          const isUnanswered = ['offline', 'timeout'].includes(failure.reason);
          const isLast = tried === tries || Date.now() - started >= CONST.HALF_MINUTE;
          const isDown = (isUnanswered || isLast) && !(await getIsOnline());
          if (isDown && patience) {
            await run.reachServer();
            return run.read(request, subject, decode);
          }
          if (isDown && isUnanswered) failure = new RequestFailure('offline');
          if (isDown || isLast) throw new LoadFailure(subject, failure, reply);
          run.progress(`Retry attempt ${tried + 1}`);
          await pause(CONST.THREE_SECONDS, ended);
        }
      },
      async skipOnFailure(work) {
        try {
          await work;
        } catch (error) {
          ended.throwIfAborted();
          if (isStorageFull(error)) throw error;
          if (!(error instanceof RequestFailure)) logError(error);
          else if (!(await givesOthers())) throw error;
          part.missed?.(error);
          await recordFailure(error);
        }
      },
      async each(doing, elements, one) {
        let done = 0;
        let lastCame = 0;
        let isSilent = false;
        async function bring(element: (typeof elements)[number], index: number): Promise<void> {
          const begun = performance.now();
          try {
            await one(element, index);
            lastCame = performance.now();
          } catch (error) {
            const isLate = error instanceof RequestFailure && error.reason === 'timeout';
            isSilent ||= isLate && lastCame < begun;
            throw error;
          }
        }
        await pMap(
          elements,
          async (element, index) => {
            // Each of the others would take as long, and hold up whatever else is asked.
            if (!isSilent) await run.skipOnFailure(bring(element, index));
            done += 1;
            run.progress(doing, done, elements.length);
          },
          CONST.ASYNC_LIMIT,
          ended,
        );
      },
      async store(...groups) {
        const began = await (since ??= beginRead());
        // Once another user is here, keys may be theirs.
        ended.throwIfAborted();
        await storeUnlessWritten(began, ...groups);
      },
    };
    return run;
  };
  const run = runOf(watcher);
  const isLoad = !READS.includes(kind);
  if (isLoad) loads += 1;
  try {
    return await work(run);
  } finally {
    if (isLoad) loads -= 1;
    controller.abort();
  }
}

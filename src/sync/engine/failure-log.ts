/**
 * Stores the newest fifty failed loads for the support. A failure that happens again replaces its last entry.
 */
import { CONST } from '../../core/constants.ts';
import { mask } from '../../core/log/mask.ts';
import { LoadFailure } from '../../core/reads/failure.ts';
import { getPMO } from '../../core/session/session.ts';
import { id, integer, list, record, text } from '../../core/text/decode.ts';
import { Stored } from '../../core/store/stored.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { inWords } from '../../kit/failures.ts';

export interface Failure {
  readonly id: string;
  readonly userID: string;
  readonly userName: string;
  /** SERVER_FAILURE or PARSING_ERROR. */
  readonly reason: number;
  /** What couldn't be loaded and why, as the user is told. */
  readonly message: string;
  /** The beginning of the reply that couldn't be read. */
  readonly data?: string;
}

const MOST_FAILURES = 50;
/** In characters. */
const LONGEST_REPLY = 10_000;

const decode = (json: unknown): Failure[] =>
  list(json, (element) => {
    const fields = record(element);
    return {
      id: id(fields['id']),
      userID: id(fields['userID']),
      userName: text(fields['userName']),
      reason: integer(fields['reason']),
      message: text(fields['message']),
      ...(fields['data'] === undefined ? {} : { data: text(fields['data']) }),
    };
  });

const failures = new Stored<readonly Failure[]>('errorCache', decode, []);

/**
 * The failures of the current user, the oldest first. Those of others may contain data that isn't for them.
 */
export async function ownFailures(): Promise<readonly Failure[]> {
  return (await failures.read()).filter(({ userID }) => userID === getPMO().id);
}

export async function recordFailure(error: unknown): Promise<void> {
  const { id: userID, username: userName } = getPMO();
  const message = inWords(error) ?? String(error);
  const reply = error instanceof LoadFailure ? error.unreadable : undefined;
  const data = reply && mask(reply).slice(0, LONGEST_REPLY);
  const failure = {
    id: crypto.randomUUID(),
    userID,
    userName,
    reason: data === undefined ? CONST.SERVER_FAILURE : CONST.PARSING_ERROR,
    message,
    ...(data !== undefined && { data }),
  };
  const isOther = (one: Failure) => one.userID !== userID || one.message !== message;
  await tryStore(
    failures.update((kept) => [...kept.filter(isOther), failure].slice(-MOST_FAILURES)),
  );
}

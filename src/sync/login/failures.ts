/** The first loads that failed, kept for the support: the newest fifty, each under an id of its own. */
import { id, list, record, text, whole } from '../../core/text/decode.ts';
import { Stored } from '../../core/store/stored.ts';

export interface Failure {
  readonly id: string;
  readonly userID: string;
  readonly userName: string;
  /** SERVER_FAILURE or PARSING_ERROR. */
  readonly reason: number;
  /** What the user was told. */
  readonly message: string;
  /** The reply that couldn't be read. */
  readonly data?: string;
}

const KEPT = 50;

const decode = (json: unknown): Failure[] =>
  list(json, (element) => {
    const fields = record(element);
    return {
      id: id(fields['id']),
      userID: id(fields['userID']),
      userName: text(fields['userName']),
      reason: whole(fields['reason']),
      message: text(fields['message']),
      ...(fields['data'] === undefined ? {} : { data: text(fields['data']) }),
    };
  });

/** In the order of recording. */
export const failures = new Stored<readonly Failure[]>('errorCache', decode, []);

export async function recordFailure(failure: Omit<Failure, 'id'>): Promise<void> {
  await failures.update((kept) => [...kept, { id: crypto.randomUUID(), ...failure }].slice(-KEPT));
}

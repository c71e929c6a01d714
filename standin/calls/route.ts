import type { Data } from '../data/data.ts';
import type { User } from '../data/records.ts';
import type { Upload } from '../http.ts';

export interface Asked {
  readonly data: Data;
  readonly user: User;
  readonly parameters: URLSearchParams;
  readonly files: readonly Upload[];
  /** When the user acted; a queued write arrives later. */
  readonly at: number;
}

/** `success` is true unless the answer says otherwise. */
export type Route = (asked: Asked) => object;

export function refuse(message: string): object {
  return { success: false, message: [message] };
}

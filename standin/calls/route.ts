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

interface Mapping {
  readonly name: string;
  readonly objectType: string;
  readonly externalMapping: string;
}

/** The fields of a request that name a thing by the placeholder or key that a phone gave it. */
export function mappingsIn(parameters: URLSearchParams): readonly Mapping[] {
  return JSON.parse(parameters.get('extMappingJSON') || '[]') as Mapping[];
}

/** `success` is true unless the answer says otherwise. */
export type Route = (asked: Asked) => object;

export function refuse(message: string): object {
  return { success: false, message: [message] };
}

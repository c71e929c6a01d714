/** The change codes under which the server's data were stored: what has not changed since isn't read again. */
import { VERSION } from '../constants.ts';
import type { Changes } from './store.ts';

/** Steps that remove these keys. */
export function forget(keys: readonly string[]): Changes {
  return keys.map((key) => [key, () => undefined]);
}

/** Where the change code is kept under which a record was stored. Without it the record is read anew. */
export function codeKey(recordKey: string): string {
  return `${recordKey}_code`;
}

/** What is kept there. It names the client's version: a new one reads anew what the last has stored. */
export function keptCode(code: string): string {
  return `${VERSION} ${code}`;
}

/** Whether the server still has what was stored under the kept code. Without one that is never sure. */
export function isCurrent(kept: string | undefined, code: string): boolean {
  return code !== '' && kept === keptCode(code);
}

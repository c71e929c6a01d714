/**
 * Notes in `sessionStorage`, which is synchronous. `localStorage` is, too, but after the browser was killed
 * it may contain texts again that were removed before.
 */
import type { Notes } from '../../services.ts';

export function webNotes(database: string): Notes {
  const prefix = `${database} `;
  return {
    write(name, text) {
      try {
        if (text === undefined) sessionStorage.removeItem(prefix + name);
        else sessionStorage.setItem(prefix + name, text);
      } catch {
        // The storage is full or not allowed. The caller also writes to the database, which is only slower.
      }
    },
    read() {
      try {
        const own = Object.entries(sessionStorage).filter(([name]) => name.startsWith(prefix));
        return own.map(([name, text]) => [name.slice(prefix.length), String(text)] as const);
      } catch {
        return [];
      }
    },
  };
}

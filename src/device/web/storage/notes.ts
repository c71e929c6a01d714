/**
 * Notes in the window's own storage, which takes a text before the next line runs. What all windows
 * share would do so, too, but a browser that is killed may bring back what was removed from there.
 */
import type { Notes } from '../../services.ts';

export function webNotes(database: string): Notes {
  const beginning = `${database} `;
  return {
    write(name, text) {
      try {
        if (text === undefined) sessionStorage.removeItem(beginning + name);
        else sessionStorage.setItem(beginning + name, text);
      } catch {
        // Without room, or where the browser allows none, the database alone has to be fast enough.
      }
    },
    read() {
      try {
        const own = Object.entries(sessionStorage).filter(([name]) => name.startsWith(beginning));
        return own.map(([name, text]) => [name.slice(beginning.length), String(text)] as const);
      } catch {
        return [];
      }
    },
  };
}

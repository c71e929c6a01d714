/** Notes in the browser's one storage that takes a text before the next line runs. */
import type { Notes } from '../../services.ts';

export function webNotes(database: string): Notes {
  const beginning = `${database} `;
  return {
    write(name, text) {
      try {
        if (text === undefined) localStorage.removeItem(beginning + name);
        else localStorage.setItem(beginning + name, text);
      } catch {
        // Without room, or where the browser allows none, the database alone has to be fast enough.
      }
    },
    read() {
      try {
        const own = Object.entries(localStorage).filter(([name]) => name.startsWith(beginning));
        return own.map(([name, text]) => [name.slice(beginning.length), String(text)] as const);
      } catch {
        return [];
      }
    },
  };
}

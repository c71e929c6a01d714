/** The screens of records by their names, which begin the names of all that is typed there. */

/** Where a record is stored. */
type Key = (id: string) => string | Promise<string>;

const screens = new Map<string, Key>();

export function registerScreen(name: string, key: Key): void {
  screens.set(name, key);
}

/** Fails for one that nobody has registered: what is typed there would outlive its records. */
export function checkScreen(name: string): void {
  if (!screens.has(name)) throw new Error(`Nobody has called registerScreen('${name}', …).`);
}

export const allScreens = (): Iterable<readonly [name: string, key: Key]> => screens;

/** The screens of records by name. The keys of all drafts on a screen begin with its name. */

/** Where a record is stored. */
type Key = (id: string) => string | Promise<string>;

const screens = new Map<string, Key>();

export function registerScreen(name: string, key: Key): void {
  screens.set(name, key);
}

/** Throws if the screen isn't registered: its drafts would never be removed. */
export function checkScreen(name: string): void {
  if (!screens.has(name)) throw new Error(`Nobody has called registerScreen('${name}', …).`);
}

export const allScreens = (): Iterable<readonly [name: string, key: Key]> => screens;

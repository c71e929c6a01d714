/** The screens of records by name. The keys of all drafts on a screen begin with its name. */

export interface Screen {
  /** Where a record is stored. */
  readonly key: (id: string) => string | Promise<string>;
  /** Reads a record from the server and stores it, in ON-DEMAND mode, too, and while changes are unsent. */
  readonly renew: (
    id: string,
    signal: AbortSignal,
    when: { readonly always: true },
  ) => Promise<unknown>;
  /** For records that can be created and closed without a network: opens one again, with this status. */
  readonly reopen?: (id: string, status: string) => Promise<void>;
}

const screens = new Map<string, Screen>();

export function registerScreen(name: string, screen: Screen): void {
  screens.set(name, screen);
}

/** Throws if the screen isn't registered: its drafts would never be removed. */
export function checkScreen(name: string): void {
  if (!screens.has(name)) throw new Error(`Nobody has called registerScreen('${name}', …).`);
}

export const allScreens = (): Iterable<readonly [name: string, screen: Screen]> => screens;

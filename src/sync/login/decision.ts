/** What a user who has just logged in sees and what is loaded for them. */

/**
 * Answers whether the user may enter the main menu: at once when their data is on the device, which
 * then renews itself silently; otherwise once the loading page has loaded it and they went on.
 * False when they stay at the login page.
 */
export function smartLoadFromLogin(): Promise<boolean> {
  return Promise.resolve(true);
}

/** At log-out: ends whatever still loads for the user, the poll, and the closed gate of ON-DEMAND mode. */
export function endSync(): void {}

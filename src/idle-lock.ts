/**
 * The name of the lock that an idle page leaves when the browser freezes it. A frozen page can't answer the
 * service worker, which asks whether a new version may take over.
 */
export const idleLock = (scope: string) => `idle at ${scope}`;

/**
 * What no first page needs comes behind it: the client opens sooner, and has all of itself before a user
 * goes on.
 */
let fetchRest = async (): Promise<unknown> => undefined;
let coming: Promise<unknown> | undefined;

export function setLazyModules(rest: typeof fetchRest): void {
  fetchRest = rest;
}

/** Done once it is here. What could not be fetched is tried again by the next one who asks. */
export async function lazyModulesLoaded(): Promise<void> {
  coming ??= fetchRest().catch((error: unknown) => {
    coming = undefined;
    throw error;
  });
  await coming;
}

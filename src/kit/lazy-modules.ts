/** Modules that no first page needs are loaded right after it, so that the client opens sooner. */
let load = async (): Promise<unknown> => undefined;
let loaded: Promise<unknown> | undefined;

export function setLazyModules(modules: typeof load): void {
  load = modules;
}

/** Resolves once these modules have registered what they offer. */
export async function lazyModulesLoaded(): Promise<void> {
  await (loaded ??= load());
}

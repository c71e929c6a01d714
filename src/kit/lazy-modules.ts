/** What no first page needs runs right behind it, so that the client opens sooner. */
let load = async (): Promise<unknown> => undefined;
let loaded: Promise<unknown> | undefined;

export function setLazyModules(modules: typeof load): void {
  load = modules;
}

/** Done once they have made themselves known. */
export async function lazyModulesLoaded(): Promise<void> {
  await (loaded ??= load());
}

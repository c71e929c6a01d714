/**
 * Calls the device's services by name, so that the client doesn't depend on how they are implemented.
 * `main.ts` provides the implementations, and so do tests.
 */
import type { Services } from './services.ts';

type Action<S extends keyof Services> = keyof Services[S];
type Call<S extends keyof Services, A extends Action<S>> = Extract<
  Services[S][A],
  (...args: never[]) => unknown
>;

const provided: Partial<Services> = {};

export function provide(services: Partial<Services>): void {
  Object.assign(provided, services);
}

export function exec<S extends keyof Services, A extends Action<S>>(
  service: S,
  action: A,
  args: Parameters<Call<S, A>>,
): ReturnType<Call<S, A>> {
  const target = provided[service] as Services[S] | undefined;
  if (!target) throw new Error(`The device has no service ${service}.`);
  return (target[action] as Call<S, A>).apply(target, args) as ReturnType<Call<S, A>>;
}

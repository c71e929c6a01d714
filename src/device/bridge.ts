/**
 * The device's services, such as `device.files.write(file)`. `main.ts` provides their implementations, and so
 * do tests: the rest of the client doesn't know them.
 */
import type { Services } from './services.ts';

export const device = {} as Services;

export function provide(services: Partial<Services>): void {
  Object.assign(device, services);
}

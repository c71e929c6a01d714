/** Where whatever a developer should look at is reported, by anybody; the error log keeps it. */
import { Listeners } from './listeners.ts';

export const errors = new Listeners<unknown>();

export function logError(error: unknown): void {
  console.error('! Error: ', error);
  errors.emit(error);
}

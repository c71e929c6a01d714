/** Takes the errors that a developer should look at; the error log stores them. */
import { Listeners } from './listeners.ts';

export const errors = new Listeners<unknown>();

export function logError(error: unknown): void {
  console.error('! Error: ', error);
  errors.emit(error);
}

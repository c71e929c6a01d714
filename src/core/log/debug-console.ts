/** Writes debug lines to the browser's console while that is switched on in the settings. */
import { mask } from './mask.ts';
import { modes } from '../modes.ts';

export function debugConsoleLog(text: string): void {
  if (modes.activateConsole) console.log(mask(text));
}

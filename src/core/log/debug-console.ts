/** Lines for a developer who looks on; written only while the settings ask for them. */
import { mask } from './mask.ts';
import { modes } from '../modes.ts';

export function debugConsoleLog(text: string): void {
  if (modes.activateConsole) console.log(mask(text));
}

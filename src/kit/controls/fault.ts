/** What the user has to mend before a form can be saved. */
import { nalert } from '../dialogs.ts';

export interface Fault {
  readonly text: string;
  /** The id of the field where it can be mended, or of a group of fields. */
  readonly field?: string | undefined;
}

/** The fault of the first check that fails. The checks are in the order of the form's fields. */
export function firstFault(
  checks: readonly (readonly [isWrong: boolean, text: string, field: string])[],
): Fault | undefined {
  const [, text, field] = checks.find(([isWrong]) => isWrong) ?? [];
  return text && field ? { text, field } : undefined;
}

/**
 * Shows what is wrong, then moves the focus to the field where it can be corrected. Fields that were locked for
 * the check are unlocked.
 */
export async function showFault({ text, field }: Fault): Promise<void> {
  await nalert(text);
  const named = field ? document.getElementById(field) : null;
  const first = named?.matches('fieldset') ? named.querySelector<HTMLElement>('input') : named;
  for (let section = first?.closest('details'); section;) {
    section.open = true;
    section = section.parentElement?.closest('details');
  }
  const locked = first?.closest<HTMLElement>('[inert]');
  if (locked) locked.inert = false;
  // After a tap, browsers outline a focused button only on request.
  first?.focus({ focusVisible: true });
}

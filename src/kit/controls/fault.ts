/** What the user has to mend before a form can be saved. */
import { nalert } from '../../core/strings/alerts.ts';

export interface Fault {
  readonly text: string;
  /** The id of the field where it can be mended, or of a group of fields. */
  readonly field?: string | undefined;
}

/** By the first check that finds something wrong; they stand in the order of the form. */
export function firstFault(
  checks: readonly (readonly [isWrong: boolean, text: string, field: string])[],
): Fault | undefined {
  const [, text, field] = checks.find(([isWrong]) => isWrong) ?? [];
  return text && field ? { text, field } : undefined;
}

/** Leads the user there once they have read it. */
export async function showFault({ text, field }: Fault): Promise<void> {
  await nalert(text);
  const named = field ? document.getElementById(field) : null;
  const first = named?.matches('fieldset') ? named.querySelector<HTMLElement>('input') : named;
  for (let section = first?.closest('details'); section;) {
    section.open = true;
    section = section.parentElement?.closest('details');
  }
  // A button wouldn't show it to those who tap.
  first?.focus({ focusVisible: true });
}

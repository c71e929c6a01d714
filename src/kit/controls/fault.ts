/** What the user has to mend before a form can be saved. */
import { nalert } from '../../core/strings/alerts.ts';

export interface Fault {
  readonly text: string;
  /** The id of the field where it can be mended. */
  readonly field?: string;
}

/** Leads the user there once they have read it. */
export async function tell({ text, field }: Fault): Promise<void> {
  await nalert(text);
  if (field) document.getElementById(field)?.focus();
}

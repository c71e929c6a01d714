/** Takes over hours from drafts of earlier releases. */
import type { Draft } from '../../kit/drafts.ts';

interface Earlier {
  readonly correction?: { readonly typed: string; readonly hours: string };
}

/**
 * They kept hours that were corrected on the page of the summary in its draft, with those that were `typed` on the
 * record's screen. If these have changed since, they count.
 */
export function moveHours(summary: Draft<object>, hours: Draft<{ hours: string }>): void {
  const { correction }: Earlier = summary.value;
  if (!correction) return;
  if (correction.typed === hours.value.hours) hours.change({ hours: correction.hours });
  summary.change({ correction: undefined });
}

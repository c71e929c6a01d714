/** What a screen gives to a work order that it shows inside itself. */
import type { PageId } from '../kit/pages.ts';

export interface WorkOrderHost {
  /** Says where the work is, in the screen's own header. */
  readonly title: HTMLElement;
  /** Takes the work order's sections, and nothing else. */
  readonly content: HTMLElement;
  /** Takes what is to be done next, within reach of the thumb. */
  readonly actions: HTMLElement;
  /** Leaves the work order for the list that the user came from. */
  back(): unknown;
  /** Opens the work order anew. */
  reopen(id: string): unknown;
  /** Shows a page of the work order's own, from which Back leads here. */
  show(page: PageId): unknown;
}

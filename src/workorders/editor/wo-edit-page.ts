import { setEditorOpen } from '../../core/reads/sync-gate.ts';
import { getDOM } from '../../kit/controls/binding.ts';
import { goBackOne, onTransition, pagesBelow, transition, type Visit } from '../../kit/pages.ts';
import type { WorkOrderHost } from '../../records/work-order-host.ts';
import { clear, editWorkOrder } from './editor.ts';
import { openedId, openWorkOrder } from './open.ts';
import markup from './wo-edit-page.html?raw';

export { markup };

let host: WorkOrderHost;

export function pageWOEditLoaded(): void {
  host = {
    title: getDOM('WOEditTitle'),
    content: getDOM('pageWOEditContent'),
    actions: getDOM('woActions'),
    back: goBackOne,
    reopen: openWorkOrder,
    show: transition,
  };
  onTransition((page) => {
    // Below a page of its own it stays drawn, scrolled to where the user was.
    if (page !== 'pageWOEdit' && !pagesBelow().includes('pageWOEdit')) clear(host);
  });
}

export async function pageWOEditShown({ signal }: Visit): Promise<void> {
  setEditorOpen(true);
  signal.addEventListener('abort', () => setEditorOpen(false));
  await editWorkOrder(host, openedId(), signal);
}

/** One inspection on a page of its own. */
import { getDOM } from '../../kit/controls/binding.ts';
import type { OpenPage, Visit } from '../../kit/pages.ts';
import { editRecord } from '../../records/editor/editor.ts';
import { trackPosition } from '../../records/position/position.ts';
import { INSPECTION } from './editor.ts';
import markup from './insp-edit-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    /** The inspection's id, or the placeholder under which a phone created it. */
    pageInspEdit: { readonly id: string };
  }
}

export function pageInspEditLoaded({ args, leave, signal }: OpenPage<'pageInspEdit'>): void {
  const host = {
    title: getDOM('inspTypeTitle'),
    signs: getDOM('inspSigns'),
    content: getDOM('pageInspEditContent'),
    actions: getDOM('inspActions'),
    leave,
  };
  void editRecord(INSPECTION, host, args.id, signal);
}

export function pageInspEditShown({ signal }: Visit<'pageInspEdit'>): void {
  trackPosition(signal);
}

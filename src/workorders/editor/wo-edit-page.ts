/** One work order on a page of its own. */
import { getDOM } from '../../kit/controls/binding.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { editRecord } from '../../records/editor/editor.ts';
import { WORK_ORDER } from './editor.ts';
import markup from './wo-edit-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    /** By its number or the placeholder under which a phone created it. */
    pageWOEdit: { readonly id: string };
  }
}

export function pageWOEditLoaded({ args, leave, signal }: OpenPage<'pageWOEdit'>): void {
  const host = {
    title: getDOM('WOEditTitle'),
    signs: getDOM('woSigns'),
    content: getDOM('pageWOEditContent'),
    actions: getDOM('woActions'),
    leave,
  };
  void editRecord(WORK_ORDER, host, args.id, signal);
}

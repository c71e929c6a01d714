/** One impairment on a page of its own. */
import { getDOM } from '../../kit/controls/binding.ts';
import type { Place } from '../../kit/pages.ts';
import { editRecord } from '../../records/editor/editor.ts';
import { IMPAIRMENT } from './editor.ts';
import markup from './impairment-edit-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    /** By its number or the placeholder under which a phone created it. */
    pageImpairmentEdit: { readonly id: string };
  }
}

export function pageImpairmentEditLoaded({
  args,
  signal,
  leave,
}: Place<'pageImpairmentEdit'>): void {
  const host = {
    title: getDOM('impEditTitle'),
    signs: getDOM('impSigns'),
    content: getDOM('impEditContent'),
    actions: getDOM('impActions'),
    leave,
  };
  void editRecord(IMPAIRMENT, host, args.id, signal);
}

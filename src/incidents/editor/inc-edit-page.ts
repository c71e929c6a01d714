/** The page of an incident. */
import { getDOM } from '../../kit/controls/binding.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { editRecord } from '../../records/editor/editor.ts';
import { INCIDENT } from './editor.ts';
import markup from './inc-edit-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    /** The incident's id, or the placeholder under which a phone created it. */
    pageIncEdit: { readonly id: string };
  }
}

export function pageIncEditLoaded({ args, signal, leave }: OpenPage<'pageIncEdit'>): void {
  const host = {
    title: getDOM('incEditTitle'),
    signs: getDOM('incSigns'),
    content: getDOM('incEditContent'),
    actions: getDOM('incActions'),
    leave,
  };
  void editRecord(INCIDENT, host, args.id, signal);
}

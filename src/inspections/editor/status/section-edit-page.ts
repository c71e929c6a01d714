/** The page for the sections of a dynamic inspection: it shows one section, and can turn to the next. */
import { getDOM } from '../../../kit/controls/binding.ts';
import type { OpenPage, Visit } from '../../../kit/pages.ts';
import { editRecord } from '../../../records/editor/editor.ts';
import { trackPosition } from '../../../records/position/position.ts';
import { sectionScreen } from './section-screen.ts';
import markup from './section-edit-page.html?raw';

export { markup };

declare module '../../../kit/pages.ts' {
  interface Pages {
    /** The inspection and its section. */
    pageSectionEdit: { readonly id: string; readonly sectionId: string };
  }
  interface Answers {
    /** The inspection was completed there. */
    pageSectionEdit: 'completed';
  }
}

export function pageSectionEditLoaded({
  args: { id, sectionId },
  page,
  answer,
  leave,
  signal,
}: OpenPage<'pageSectionEdit'>): void {
  const host = {
    title: getDOM('sectionTypeTitle'),
    signs: getDOM('inspSectionSigns'),
    content: getDOM('inspSectionContent'),
    actions: getDOM('inspSectionActions'),
    leave,
  };
  let shownSection = new AbortController();

  // A screen reader then says the name of the new section.
  const shown = () => host.title.focus({ preventScroll: true });

  function show(section: string): void {
    shownSection.abort();
    shownSection = new AbortController();
    const screen = sectionScreen(section, { shown, show, completed: () => answer('completed') });
    void editRecord(screen, host, id, AbortSignal.any([signal, shownSection.signal]));
    page.scrollTop = 0;
  }
  show(sectionId);
}

export function pageSectionEditShown({ signal }: Visit<'pageSectionEdit'>): void {
  trackPosition(signal);
}

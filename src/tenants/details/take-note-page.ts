/** The page for a quick note about a tenant. Saving it leads back. */
import { render } from 'lit-html';
import { getDOM } from '../../kit/controls/binding.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { noteEditor, type NoteEditor } from './note-editor.ts';
import markup from './take-note-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageTakeNote: NoteEditor;
  }
}

const IDS = { field: 'txtQuickSaveNote', meeting: 'chkMeetingNote1', save: 'btnQuickTdSaveNote' };

export function pageTakeNoteLoaded({ args, leave }: OpenPage<'pageTakeNote'>): void {
  const [content, actions] = [getDOM('takeQuickNote'), getDOM('quickNoteActions')];
  getDOM('quickNoteTenant').textContent = args.tenant.name;
  function draw(): void {
    const { fields, save } = noteEditor(args, IDS, 'Save new note', draw, leave);
    render(fields, content);
    render(save, actions);
  }
  draw();
}

/** The fields for a note about a tenant. What is typed is a draft until it is saved. */
import { html, type TemplateResult } from 'lit-html';
import { tap } from '../../kit/controls/binding.ts';
import { readFormValues } from '../../kit/controls/form-values.ts';
import { textField, tick } from '../../kit/controls/fields.ts';
import type { Draft } from '../../kit/drafts.ts';
import { say } from '../../kit/news.ts';
import { isNote, saveNote, type TypedNote } from '../notes.ts';
import type { Tenant } from '../tenant.ts';

export interface NoteEditor {
  readonly tenant: Tenant;
  readonly buildingId: string;
  readonly typed: Draft<TypedNote>;
}

interface Ids {
  readonly field: string;
  readonly meeting: string;
  readonly save: string;
}

/** The fields, and the button that saves them. */
export function noteEditor(
  { tenant, buildingId, typed }: NoteEditor,
  ids: Ids,
  label: string,
  redraw: () => void,
  saved: () => unknown = () => {},
): Readonly<Record<'fields' | 'save', TemplateResult>> {
  const note = typed.value;
  const form = `${ids.field}Form`;
  const enter = (fields: Partial<TypedNote>) => {
    typed.change(fields);
    redraw();
  };
  async function saveTyped(): Promise<void> {
    const taken = typed.value;
    const entered = readFormValues(form);
    const isSaved = await typed.save(taken, (removal) =>
      saveNote(tenant, buildingId, taken, entered, [removal]),
    );
    redraw();
    if (!isSaved) return;
    say('Note saved');
    await saved();
  }
  const fields = html`<div class="fields" id=${form}>
    ${textField({
      id: ids.field,
      label: 'Note',
      isLabelHidden: true,
      lines: 5,
      placeholder:
        'Enter new note text. Remember, you can dictate your note by clicking the microphone button...',
      value: note.text,
      change: (text) => enter({ text }),
    })}
    ${tick({
      id: ids.meeting,
      label: 'Save as Meeting Notes',
      isTicked: note.isMeeting,
      change: (isMeeting) => enter({ isMeeting }),
    })}
  </div>`;
  const save = html`<button
    class="main"
    id=${ids.save}
    ?disabled=${!isNote(note)}
    @click=${tap(saveTyped)}
  >
    ${label}
  </button>`;
  return { fields, save };
}

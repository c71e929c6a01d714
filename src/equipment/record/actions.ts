/** The buttons to edit and to delete a record. */
import { html, nothing } from 'lit-html';
import { agreesToLose } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { tap } from '../../kit/controls/binding.ts';
import { discardDraft } from '../../kit/drafts.ts';
import { say } from '../../kit/news.ts';
import { transition } from '../../kit/pages.ts';
import type { Editor } from '../../records/editor/section.ts';
import { deleteEquipment } from '../changes.ts';
import type { Equipment } from '../equipment.ts';
import { draftOf } from '../form/entry.ts';
import type { Props } from './section.ts';

export function actions({ leave }: Editor<Equipment>) {
  async function remove(equipment: Equipment): Promise<void> {
    if (!(await agreesToLose(STRINGS.DELETE_EQUIPMENT, STRINGS.CANCEL_DELETE_BUTTONS))) return;
    await deleteEquipment(equipment);
    await discardDraft(draftOf(equipment));
    say(STRINGS.EQ_DELETED);
    await leave();
  }
  return {
    // At the bottom, where nobody taps it by accident.
    content: ({ record: equipment, session }: Props) =>
      session.isEquipmentDeleteAllowed
        ? html`<button id="btnEqRecordDelete" class="danger" @click=${tap(() => remove(equipment))}>
            Delete
          </button>`
        : nothing,
    next({ record: equipment }: Props) {
      // A save sends all fields, and a partial record doesn't have them.
      if (equipment.isPartial) return nothing;
      const edit = () =>
        transition('pageEqRecord', { id: equipment.id, code: '', opensForm: true });
      return html`<button id="btnEqRecordEdit" class="main" @click=${tap(edit)}>Edit</button>`;
    },
  };
}

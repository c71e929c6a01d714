/** The end of an impairment: everybody who has to know is told first. */
import { html, nothing } from 'lit-html';
import { STRINGS } from '../../../core/strings/strings.ts';
import { tap } from '../../../kit/controls/binding.ts';
import { draft } from '../../../kit/drafts.ts';
import { mayRestore } from '../../impairment.ts';
import { areAllNotified, keyContacts, NOBODY } from '../../key-contacts.ts';
import { restore } from '../changes.ts';
import { contactsIn, type Editor, type Scene } from '../section.ts';

export async function restoring({ draftKey, signal, saveTyped, leave, redraw }: Editor) {
  const told = await draft(`${draftKey}_restore`, NOBODY, signal);
  const startsOpen = told.isUnsaved;

  async function end(scene: Scene): Promise<void> {
    const take = ({ notified }: typeof NOBODY) =>
      areAllNotified(contactsIn(scene, 'isRestored'), notified)
        ? restore
        : { text: STRINGS.NOTIFY_KEY_CONTACTS };
    if (await saveTyped(told, take, 'Impairment restored')) await leave();
  }

  return (scene: Scene) => {
    if (!mayRestore(scene.record)) return nothing;
    const contacts = contactsIn(scene, 'isRestored');
    const { notified } = told.value;
    return html`<details id="restoreSection" ?open=${startsOpen}>
      <summary id="restoreSectionHeader"><h2>Restore Impairment</h2></summary>
      <div class="fields" id="restoreSectionContent">
        ${keyContacts({
          contacts,
          event: 'restore',
          notified,
          change(now) {
            told.change({ notified: now });
            redraw();
          },
        })}
        <button
          class="main"
          id="btnRestoreImp"
          aria-disabled=${!areAllNotified(contacts, notified)}
          @click=${tap(() => end(scene))}
        >
          Restore
        </button>
      </div>
    </details>`;
  };
}

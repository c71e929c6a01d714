/** The end of an impairment: everybody who has to know is told first. */
import { html, nothing } from 'lit-html';
import { tap } from '../../../kit/controls/binding.ts';
import { draft } from '../../../kit/drafts.ts';
import { mayRestore } from '../../impairment.ts';
import { faultInNotified, keyContacts, NOBODY } from '../../key-contacts.ts';
import { restore } from '../changes.ts';
import { whomToTell, type Editor, type Props } from '../section.ts';

const tellingIn = (props: Props, { notified }: typeof NOBODY) =>
  ({ ...whomToTell(props, 'isRestored'), event: 'restore', notified }) as const;

export async function restoring({ draftKey, signal, saveTyped, leave, redraw }: Editor) {
  const told = await draft(`${draftKey}_restore`, NOBODY, signal);
  const startsOpen = told.isUnsaved;

  async function end(props: Props): Promise<void> {
    const take = (taken: typeof NOBODY) => faultInNotified(tellingIn(props, taken)) ?? restore;
    if (await saveTyped('restoreSectionContent', told, take, 'Impairment restored')) await leave();
  }

  return (props: Props) => {
    if (!mayRestore(props.record)) return nothing;
    const telling = tellingIn(props, told.value);
    return html`<details id="restoreSection" ?open=${startsOpen}>
      <summary id="restoreSectionHeader"><h2>Restore Impairment</h2></summary>
      <div class="fields" id="restoreSectionContent">
        ${keyContacts({
          ...telling,
          change(now) {
            told.change({ notified: now });
            redraw();
          },
        })}
        <button
          class="main"
          id="btnRestoreImp"
          aria-disabled=${faultInNotified(telling) !== undefined}
          @click=${tap(() => end(props))}
        >
          Restore
        </button>
      </div>
    </details>`;
  };
}

/** Restores an impairment. All key contacts have to be notified first. */
import { html, nothing } from 'lit-html';
import { tap } from '../../../kit/controls/binding.ts';
import { draft } from '../../../kit/drafts.ts';
import { confirmInputLoss, type GivenUp } from '../../../records/summary/unsaved-input.ts';
import { mayRestore } from '../../impairment.ts';
import { faultInNotified, keyContacts, NOBODY } from '../../key-contacts.ts';
import { restore } from '../changes.ts';
import { whomToNotify, type Editor, type Props } from '../section.ts';

const notificationOf = (props: Props, { notified }: typeof NOBODY) =>
  ({ ...whomToNotify(props, 'isRestored'), event: 'restore', notified }) as const;

export async function restoring({ draftKey, signal, saveTyped, leave, redraw }: Editor) {
  const restoreKey = `${draftKey}_restore`;
  const typed = await draft(restoreKey, NOBODY, signal);
  const startsOpen = typed.isUnsaved;

  async function save(props: Props): Promise<void> {
    let givenUp: GivenUp | undefined;
    const toWrite = async (entered: typeof NOBODY) => {
      const fault = faultInNotified(notificationOf(props, entered));
      if (fault) return fault;
      // Such as a comment: nobody would look for it in an impairment that is restored. An extension is pointless.
      givenUp = await confirmInputLoss(draftKey, [restoreKey, `${draftKey}_extend`]);
      return givenUp && { writes: restore, alongside: givenUp.removal };
    };
    if (!(await saveTyped('restoreSectionContent', typed, toWrite, 'Impairment restored'))) return;
    await givenUp?.discard();
    await leave();
  }

  return (props: Props) => {
    if (!mayRestore(props.record)) return nothing;
    const notification = notificationOf(props, typed.value);
    return html`<details id="restoreSection" ?open=${startsOpen}>
      <summary id="restoreSectionHeader"><h2>Restore Impairment</h2></summary>
      <div class="fields" id="restoreSectionContent">
        ${keyContacts({
          ...notification,
          change(notified) {
            typed.change({ notified });
            redraw();
          },
        })}
        <button
          class="main"
          id="btnRestoreImp"
          aria-disabled=${faultInNotified(notification) !== undefined}
          @click=${tap(() => save(props))}
        >
          Restore
        </button>
      </div>
    </details>`;
  };
}

/** The section for flag, Critical and hold, and for closing a work order from its status. */
import { html, nothing } from 'lit-html';
import { nalert } from '../../../kit/dialogs.ts';
import { tap } from '../../../kit/controls/binding.ts';
import { choice } from '../../../kit/controls/choice.ts';
import { tick } from '../../../kit/controls/fields.ts';
import { draft, removalOf } from '../../../kit/drafts.ts';
import { say } from '../../../kit/news.ts';
import { ask, transition } from '../../../kit/pages.ts';
import { lastingId } from '../../../records/reference.ts';
import { save } from '../../../records/save.ts';
import { pause } from '../../../timer/clocks.ts';
import { workOrders } from '../../repository.ts';
import { isOpen, sayClosed } from '../../work-order.ts';
import { putOnHold, resolveHold, setFlag } from '../changes.ts';
import { commentRules, offersOf } from '../offers.ts';
import type { Editor, Props } from '../section.ts';

const HOLD = {
  draftName: 'hold',
  title: 'Put on Hold',
  isReasonRequired: true,
  change: putOnHold,
  done: 'Put on hold',
};
const RESOLVE = {
  draftName: 'resolveHold',
  title: 'Resolve Hold',
  isReasonRequired: false,
  change: resolveHold,
  done: 'Hold resolved',
};

/** Null for what the order has. */
const AS_SAVED = { flag: null as string | null, isCritical: null as boolean | null };

export async function statusSection({ draftKey, signal, saveTyped, redraw }: Editor) {
  const typed = await draft(`${draftKey}_status`, AS_SAVED, signal);
  const startsOpen = typed.isUnsaved;

  return (props: Props) => {
    const { record: order, session, building } = props;
    const offers = offersOf(props);
    if (!offers.status) return nothing;
    const flags = building?.flags ?? [];
    /** The flag that the list shows and that is sent: the first one if the order's flag no longer exists. */
    const flagNow = () => {
      const id = typed.value.flag ?? order.flagSelected;
      return flags.find((flag) => flag.id === id) ?? flags[0] ?? { id, name: '' };
    };
    const isCritical = () => typed.value.isCritical ?? order.alert;

    const saveChosen = () =>
      saveTyped('liUpdateStatus', typed, () => setFlag(flagNow(), isCritical()), 'Status saved');

    async function changeHold(): Promise<void> {
      const { draftName, title, isReasonRequired, change, done } = order.isHeld ? RESOLVE : HOLD;
      const rules = commentRules(order, session, building, isReasonRequired);
      const reasonKey = `${draftKey}_${draftName}`;
      const answer = await ask('pageAddCommentHold', { title, draftKey: reasonKey, rules });
      if (!answer) return;
      const { typed: reason, formValues, ...comment } = answer;
      // Somebody else may have changed it while the user was writing.
      const latest = (await workOrders.read(order.serviceRequestId)) ?? order;
      // Putting a closed order on hold would open it again.
      if (isOpen(order) && !isOpen(latest)) return nalert(sayClosed(latest));
      const write = change(comment, typed.value.isCritical ?? latest.alert);
      const isSaved = await reason.save(reason.value, (removal) =>
        save(workOrders, latest, { ...write, formValues }, [
          ...pause(lastingId(latest)),
          removal,
          // Another window may have another reason: then it asks before it does the same once more.
          ...removalOf([reasonKey]),
        ]),
      );
      if (!isSaved) return;
      typed.change({ isCritical: null });
      redraw();
      say(done);
    }

    const holdButton = offers.closeFromStatus ? 'btnStatusPlaceHold2' : 'btnStatusPlaceHold1';
    return html`<details id="liUpdateStatus" ?open=${startsOpen}>
      <summary><h2>Update Status</h2></summary>
      <div class="fields">
        ${
          session.showFlags && flags.length > 1
            ? choice({
                id: 'ddFlag',
                label: 'FLAG',
                rows: flags,
                chosen: flagNow(),
                choose: ({ id }) => typed.change({ flag: id }, { flag: order.flagSelected }),
              })
            : nothing
        }
        ${tick({
          id: 'chkAlert',
          label: 'Critical',
          isTicked: isCritical(),
          change: (isNow) => typed.change({ isCritical: isNow }, { isCritical: order.alert }),
        })}
        <div id="divUpdateStatusButtons" class="pair">
          <button id="btnStatusSave" @click=${tap(saveChosen)}>Save</button>
          <button
            id=${order.isHeld ? 'btnStatusResolveHold' : holdButton}
            @click=${tap(changeHold)}
          >
            ${order.isHeld ? 'Resolve Hold' : 'Put On Hold'}
          </button>
        </div>
        ${
          offers.closeFromStatus
            ? html`<button
                id="btnStatusCloseTask"
                @click=${tap(() => transition('pageCloseTaskSummary', { order, draftKey }))}
              >
                Close Task
              </button>`
            : nothing
        }
      </div>
    </details>`;
  };
}

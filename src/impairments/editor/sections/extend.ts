/** Extends an impairment: by a duration, or until a moment. All key contacts have to be notified first. */
import { html, nothing } from 'lit-html';
import { nalert } from '../../../kit/dialogs.ts';
import { parseQorDate } from '../../../core/text/dates.ts';
import { tap } from '../../../kit/controls/binding.ts';
import type { Fault } from '../../../kit/controls/fault.ts';
import { draft } from '../../../kit/drafts.ts';
import { mayExtend } from '../../impairment.ts';
import { faultInNotified, keyContacts, NOBODY } from '../../key-contacts.ts';
import { confirmHours } from '../../opening-hours.ts';
import { finishTyping, limitedMoment, limitedSpan } from '../../time-fields.ts';
import { faultInExtension, faultInMoment } from '../../times.ts';
import { extend } from '../changes.ts';
import { extensionOf, NO_EXTENSION } from '../extension.ts';
import { whomToNotify, type Editor, type Props } from '../section.ts';

const NONE = { ...NOBODY, ...NO_EXTENSION };

const notificationOf = (props: Props, { notified }: typeof NOBODY) =>
  ({ ...whomToNotify(props, 'isExtended'), event: 'extend', notified }) as const;

export async function extending({ draftKey, signal, saveTyped, redraw }: Editor) {
  const typed = await draft(`${draftKey}_extend`, NONE, signal);
  const startsOpen = typed.isUnsaved;

  function enter(changes: Partial<typeof NONE>): void {
    typed.change(changes);
    redraw();
  }

  const reset = () => enter(NO_EXTENSION);

  let latest: Props;

  async function toWrite(
    entered: typeof NONE,
  ): Promise<ReturnType<typeof extend> | Fault | undefined> {
    const { building, record, now } = latest;
    if (!mayExtend(record)) {
      await nalert(`This impairment is ${record.status.toLowerCase()} already.`);
      return undefined;
    }
    const { minutes, restored, fault } = extensionOf(entered, record, now);
    if (fault) return { text: fault, field: 'txtEditImpDurationExtend' };
    const notification = notificationOf(latest, entered);
    const faultInContacts = faultInNotified(notification);
    if (faultInContacts) return faultInContacts;
    const start = parseQorDate(record.startDate)?.getTime() ?? restored;
    if (!(await confirmHours(building?.buildingHours, start, restored))) return undefined;
    // A colleague may have extended or restored it while the user was answering.
    const isSame =
      mayExtend(latest.record) && notificationOf(latest, entered).told === notification.told;
    return isSame ? extend(minutes, restored) : toWrite(entered);
  }

  async function save(): Promise<void> {
    if (!(await finishTyping())) return;
    await saveTyped('extendSectionContent', typed, toWrite, 'Impairment extended');
  }

  return (props: Props) => {
    latest = props;
    if (!mayExtend(props.record)) return nothing;
    const notification = notificationOf(props, typed.value);
    const { minutes, restored, range, fault } = extensionOf(typed.value, props.record, props.now);
    return html`<details id="extendSection" ?open=${startsOpen}>
      <summary id="extendSectionHeader"><h2>Extend duration</h2></summary>
      <div class="fields" id="extendSectionContent">
        ${limitedSpan({
          id: 'txtEditImpDurationExtend',
          label: 'EXTEND DURATION BY',
          isRequired: true,
          value: minutes || undefined,
          faultIn: faultInExtension,
          reset,
          change: (more = 0) => enter({ minutes: more, until: null }),
        })}
        ${limitedMoment({
          id: 'txtEditImpRestoredExtend',
          label: 'EXPECTED RESTORED',
          isRequired: true,
          value: restored,
          faultIn: (at) => faultInMoment(at, range),
          reset,
          change: (at) => enter({ minutes: 0, until: at ?? null }),
        })}
        ${keyContacts({
          ...notification,
          change: (notified) => enter({ notified }),
        })}
        <button
          class="main"
          id="btnExtendImp"
          aria-disabled=${fault !== undefined || faultInNotified(notification) !== undefined}
          @click=${tap(save)}
        >
          Extend
        </button>
      </div>
    </details>`;
  };
}

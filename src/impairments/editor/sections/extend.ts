/** More time: how much of it, or until when. Everybody who has to know is told first. */
import { html, nothing } from 'lit-html';
import { nalert } from '../../../core/strings/alerts.ts';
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
import { whomToTell, type Editor, type Props } from '../section.ts';

const NONE = { ...NOBODY, ...NO_EXTENSION };

const tellingIn = (props: Props, { notified }: typeof NOBODY) =>
  ({ ...whomToTell(props, 'isExtended'), event: 'extend', notified }) as const;

export async function extending({ draftKey, signal, saveTyped, redraw }: Editor) {
  const typed = await draft(`${draftKey}_extend`, NONE, signal);
  const startsOpen = typed.isUnsaved;

  function enter(changes: Partial<typeof NONE>): void {
    typed.change(changes);
    redraw();
  }

  const refuse = () => enter(NO_EXTENSION);

  let latest: Props;

  async function take(taken: typeof NONE): Promise<ReturnType<typeof extend> | Fault | undefined> {
    const { building, record, now } = latest;
    if (!mayExtend(record)) {
      await nalert(`This impairment is ${record.status.toLowerCase()} already.`);
      return undefined;
    }
    const { minutes, restored, fault } = extensionOf(taken, record, now);
    if (fault) return { text: fault, field: 'txtEditImpDurationExtend' };
    const telling = tellingIn(latest, taken);
    const untold = faultInNotified(telling);
    if (untold) return untold;
    const start = parseQorDate(record.startDate)?.getTime() ?? restored;
    if (!(await confirmHours(building?.buildingHours, start, restored))) return undefined;
    // Somebody else may have extended or restored it while the user was asked.
    const isSame = mayExtend(latest.record) && tellingIn(latest, taken).of === telling.of;
    return isSame ? extend(minutes, restored) : take(taken);
  }

  async function prolong(): Promise<void> {
    if (!(await finishTyping())) return;
    await saveTyped('extendSectionContent', typed, take, 'Impairment extended');
  }

  return (props: Props) => {
    latest = props;
    if (!mayExtend(props.record)) return nothing;
    const telling = tellingIn(props, typed.value);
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
          refuse,
          change: (more = 0) => enter({ minutes: more, until: null }),
        })}
        ${limitedMoment({
          id: 'txtEditImpRestoredExtend',
          label: 'EXPECTED RESTORED',
          isRequired: true,
          value: restored,
          faultIn: (at) => faultInMoment(at, range),
          refuse,
          change: (at) => enter({ minutes: 0, until: at ?? null }),
        })}
        ${keyContacts({
          ...telling,
          change: (told) => enter({ notified: told }),
        })}
        <button
          class="main"
          id="btnExtendImp"
          aria-disabled=${fault !== undefined || faultInNotified(telling) !== undefined}
          @click=${tap(prolong)}
        >
          Extend
        </button>
      </div>
    </details>`;
  };
}

/** More time: how much of it, or until when. Everybody who has to know is told first. */
import { html, nothing } from 'lit-html';
import { STRINGS } from '../../../core/strings/strings.ts';
import { parseQorDate } from '../../../core/text/dates.ts';
import { tap } from '../../../kit/controls/binding.ts';
import { draft } from '../../../kit/drafts.ts';
import { durationOf, mayExtend, type Impairment } from '../../impairment.ts';
import { areAllNotified, keyContacts, NOBODY } from '../../key-contacts.ts';
import { confirmHours } from '../../opening-hours.ts';
import { finishTyping, momentField, spanField } from '../../time-fields.ts';
import {
  extendableTo,
  faultInExtension,
  faultInMoment,
  later,
  minutesBetween,
} from '../../times.ts';
import { extend } from '../changes.ts';
import { contactsIn, type Editor, type Scene } from '../section.ts';

/** The new end is null until there is one. */
const NONE = { ...NOBODY, minutes: 0, restored: null as number | null };

export async function extending({ draftKey, signal, saveTyped, redraw }: Editor) {
  const typed = await draft(`${draftKey}_extend`, NONE, signal);
  const startsOpen = typed.isUnsaved;

  function enter(changes: Partial<typeof NONE>): void {
    typed.change(changes);
    redraw();
  }

  const refuse = () => enter({ minutes: 0, restored: null });

  async function take({ minutes, restored, notified }: typeof NONE, scene: Scene) {
    if (minutes <= 0 || restored === null) return { text: STRINGS.CHOOSE_EXP_DURATION };
    if (!areAllNotified(contactsIn(scene, 'isExtended'), notified)) {
      return { text: STRINGS.NOTIFY_KEY_CONTACTS };
    }
    const { building, record } = scene;
    const start = parseQorDate(record.startDate)?.getTime() ?? restored;
    const isMeant = await confirmHours(building?.buildingHours, start, restored);
    return isMeant ? extend(minutes, restored) : undefined;
  }

  async function prolong(scene: Scene): Promise<void> {
    if (!(await finishTyping())) return;
    await saveTyped(typed, (taken) => take(taken, scene), 'Impairment extended');
  }

  return (scene: Scene) => {
    if (!mayExtend(scene.record)) return nothing;
    const contacts = contactsIn(scene, 'isExtended');
    const { notified, minutes, restored } = typed.value;
    const { expected, planned } = endOf(scene.record, scene.now);
    return html`<details id="extendSection" ?open=${startsOpen}>
      <summary id="extendSectionHeader"><h3>Extend duration</h3></summary>
      <div class="fields" id="extendSectionContent">
        ${spanField({
          id: 'txtEditImpDurationExtend',
          label: 'EXTEND DURATION BY',
          value: minutes || undefined,
          faultIn: faultInExtension,
          refuse,
          change: (more = 0) =>
            enter({ minutes: more, restored: more ? later(expected, more) : null }),
        })}
        ${momentField({
          id: 'txtEditImpRestoredExtend',
          label: 'EXPECTED RESTORED',
          isRequired: true,
          value: restored ?? expected,
          faultIn: (at) => faultInMoment(at, extendableTo(expected)),
          refuse,
          change: (at = expected) =>
            enter({ minutes: Math.max(0, minutesBetween(planned, at)), restored: at }),
        })}
        ${keyContacts({
          contacts,
          event: 'extend',
          notified,
          change: (told) => enter({ notified: told }),
        })}
        <button
          class="main"
          id="btnExtendImp"
          aria-disabled=${minutes <= 0 || !areAllNotified(contacts, notified)}
          @click=${tap(() => prolong(scene))}
        >
          Extend
        </button>
      </div>
    </details>`;
  };
}

/** When it is expected to be over: as the record says, and by its start and duration. */
function endOf(impairment: Impairment, now: number) {
  const start = parseQorDate(impairment.startDate)?.getTime();
  const said = parseQorDate(impairment.estimatedDateRestored)?.getTime();
  const planned = start === undefined ? undefined : later(start, durationOf(impairment));
  const expected = said ?? planned ?? now;
  return { expected, planned: planned ?? expected };
}

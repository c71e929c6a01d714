/** What the user has read off the meters. One out of range can be saved, once they say that it is meant. */
import { html, nothing } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { escapeValue } from '../../../core/requests/builders.ts';
import { confirm } from '../../../core/strings/alerts.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { tap } from '../../../kit/controls/binding.ts';
import type { Draft } from '../../../kit/drafts.ts';
import { say } from '../../../kit/news.ts';
import type { MeterReading, PMTask } from '../../pm-task.ts';
import { saveReadings } from '../changes.ts';
import { offersOf } from '../offers.ts';
import type { Editor, Scene } from '../section.ts';
import { entered, type Entries } from './entries.ts';
import { isOutOfRange } from './range.ts';

export interface EntryDraft {
  readonly entries: Entries;
}

const OK = 2;

/** True when all are in range, or the user wants to keep those that aren't. */
export async function areMeant(readings: readonly MeterReading[]): Promise<boolean> {
  return (
    !readings.some((reading) => isOutOfRange(reading, reading.value)) ||
    (await confirm(STRINGS.M_READING_OORANGE, STRINGS.CANCEL_OK_BUTTONS)) === OK
  );
}

export function readingsSection({ save, redraw }: Editor, typed: Draft<EntryDraft>) {
  async function saveEntries(task: PMTask): Promise<void> {
    const taken = typed.value;
    if (!(await areMeant(entered(task.meterReadings, taken.entries)))) return;
    await save(saveReadings(task, taken.entries), [typed.removal]);
    await typed.discard(taken);
    redraw();
    say('Meter readings saved');
  }

  function take(id: string, field: 'value' | 'locationValue') {
    return ({ target }: Event) => {
      const { entries } = typed.value;
      const entry = { ...entries[id], [field]: (target as HTMLInputElement).value };
      typed.change({ entries: { ...entries, [id]: entry } });
    };
  }

  function field(reading: MeterReading, place: number) {
    const { id, text, units, value, minValue = -1, maxValue, isLocation } = reading;
    // Not every phone's keyboard for numbers has a minus sign.
    const isPlain = maxValue !== undefined && minValue >= 0;
    return html`<div class="reading">
      <label class="field">
        ${place + 1}. ${text}
        <span class="measure">
          <input
            id=${escapeValue(id).replaceAll('%', '_')}
            inputmode=${isPlain ? 'decimal' : 'text'}
            autocomplete="off"
            aria-invalid=${isOutOfRange(reading, value)}
            .value=${live(value)}
            @input=${take(id, 'value')}
            @change=${redraw}
          />
          ${units}
        </span>
      </label>
      ${
        isLocation
          ? html`<label class="field">
              Location
              <input
                id=${reading.locationId}
                autocomplete="off"
                .value=${live(reading.locationValue)}
                @input=${take(id, 'locationValue')}
              />
            </label>`
          : nothing
      }
    </div>`;
  }

  return (scene: Scene) => {
    const { record: task } = scene;
    if (task.meterReadings.length === 0 || !offersOf(scene).work) return nothing;
    return html`<details id="liPMMeterReadings" open>
      <summary><h3>Meter Readings</h3></summary>
      <div class="fields" id="divMeterReadingsPM">
        ${entered(task.meterReadings, typed.value.entries).map(field)}
        <button
          id="btnSaveReadingsPM"
          class=${typed.isUnsaved ? 'main' : ''}
          @click=${tap(() => saveEntries(task))}
        >
          Save Changes
        </button>
      </div>
    </details>`;
  };
}

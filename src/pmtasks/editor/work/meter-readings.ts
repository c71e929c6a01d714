/** The section for meter readings. One that is out of range can be saved if the user confirms it. */
import { html, nothing } from 'lit-html';
import { escapeValue } from '../../../core/requests/builders.ts';
import { agrees } from '../../../kit/dialogs.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { tap } from '../../../kit/controls/binding.ts';
import { textField } from '../../../kit/controls/fields.ts';
import { changedFrom, type Draft } from '../../../kit/drafts.ts';
import type { MeterReading, PMTask } from '../../pm-task.ts';
import { saveReadings } from '../changes.ts';
import { offersOf } from '../offers.ts';
import type { Editor, Props } from '../section.ts';
import { withEntries, type Entries, type Entry } from './entries.ts';
import { isOutOfRange } from './range.ts';

export interface EntryDraft {
  readonly entries: Entries;
}

/** True if all readings are in range, or the user confirms the others. */
export async function confirmOutOfRange(readings: readonly MeterReading[]): Promise<boolean> {
  return (
    !readings.some((reading) => isOutOfRange(reading, reading.value)) ||
    (await agrees(STRINGS.M_READING_OORANGE))
  );
}

export function readingsSection({ saveTyped, redraw }: Editor, typed: Draft<EntryDraft>) {
  async function saveEntries(task: PMTask): Promise<void> {
    const toWrite = async ({ entries }: EntryDraft) =>
      (await confirmOutOfRange(withEntries(task.meterReadings, entries)))
        ? saveReadings(task, entries)
        : undefined;
    await saveTyped('divMeterReadingsPM', typed, toWrite, 'Meter readings saved');
  }

  function enter(saved: MeterReading, entry: Entry): void {
    const { [saved.id]: before, ...others } = typed.value.entries;
    const entered = changedFrom<Entry>(saved, { ...before, ...entry });
    const isChanged = Object.keys(entered).length > 0;
    typed.change({ entries: isChanged ? { ...others, [saved.id]: entered } : others });
  }

  function field(saved: MeterReading, reading: MeterReading, index: number) {
    const { id, text, units, value, minValue = -1, maxValue, isLocation } = reading;
    const isPlain = maxValue !== undefined && minValue >= 0;
    return html`<div class="reading">
      ${textField({
        id: escapeValue(id).replaceAll('%', '_'),
        label: `${index + 1}. ${text}`,
        isQuestion: true,
        value,
        change: (entry) => enter(saved, { value: entry }),
        onLeave: redraw,
        keyboard: isPlain ? 'decimal' : 'signed',
        unit: units,
        isDoubtful: isOutOfRange(reading, value),
      })}
      ${
        isLocation
          ? textField({
              id: reading.locationId,
              label: 'Location',
              value: reading.locationValue,
              change: (entry) => enter(saved, { locationValue: entry }),
            })
          : nothing
      }
    </div>`;
  }

  return (props: Props) => {
    const { record: task } = props;
    if (task.meterReadings.length === 0 || !offersOf(props).work) return nothing;
    const { meterReadings: saved } = task;
    return html`<details id="liPMMeterReadings" open>
      <summary><h2>Meter Readings</h2></summary>
      <div class="fields" id="divMeterReadingsPM">
        ${withEntries(saved, typed.value.entries).map((reading, index) =>
          field(saved[index]!, reading, index),
        )}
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

/** The chosen day: a line for each type of time. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { formatDateShort } from '../../core/text/dates.ts';
import { toHHMM } from '../../core/text/hours.ts';
import { tap } from '../../kit/controls/binding.ts';
import { duration } from '../../kit/controls/duration.ts';
import { textField } from '../../kit/controls/fields.ts';
import { icon } from '../../kit/views/icons.ts';
import { blocker, sayNone } from '../../kit/views/missing-data.ts';
import { badge } from '../../kit/views/rows.ts';
import { refusedRows } from '../../records/refused-rows.ts';
import type { Unsent } from '../../records/unsent.ts';
import {
  addable,
  commentField,
  commentFor,
  hoursField,
  LONGEST_NOTE,
  totalOf,
  type Line,
} from '../day.ts';
import { DAY_NAMES } from '../weeks.ts';
import { keyOf } from '../repository.ts';
import type { Calendar } from './calendar.ts';

export function dayView(calendar: Calendar, unsent: Unsent): TemplateResult {
  const { day, session } = calendar;
  const { isLocked } = calendar.verdictOn(calendar.week);
  const lines = calendar.linesOn(day);
  const canAdd = !isLocked && addable(lines, session).length > 0;
  return html`<section class="reported" id="timeDetailsSection1" aria-labelledby="dateName">
    <header>
      <h2 id="dateName">${DAY_NAMES[day.getDay()]} ${formatDateShort(day)}</h2>
      ${
        lines.some(({ isUnsaved }) => isUnsaved)
          ? badge({ label: 'Not saved yet', icon: 'edit', tone: 'warn' })
          : nothing
      }
    </header>
    ${refusedRows(unsent.refusedOf([keyOf(day)]), ({ write: { formValues = [] } }) => ({
      lines: formValues.map((line) => line.join(': ')),
    }))}
    <div id="timeSectionBlock">${lines.map((line) => lineView(calendar, line, isLocked))}</div>
    ${
      lines.length === 0 && !canAdd && !isLocked
        ? blocker(sayNone('organization', 'types of time'))
        : nothing
    }
    <p id="totalTimeDay">Total Time for Day: ${toHHMM(totalOf(lines))} hrs</p>
    <button id="btnAddOtherTCard" ?disabled=${!canAdd} @click=${tap(() => calendar.addOtherTime())}>
      ${icon('add')} Add Other
    </button>
  </section>`;
}

/** A locked day shows a comment only where there is one. */
function lineView(calendar: Calendar, line: Line, isLocked: boolean): TemplateResult {
  const { key, type, minutes, note } = line;
  return html`<div class="line">
    <span>${type.name}</span>
    ${duration({
      id: hoursField(line),
      label: type.name,
      isLabelHidden: true,
      minutes,
      step: calendar.session.trackedTimeGranurality,
      ...(!isLocked && {
        change: (entered = 0) => calendar.enter(key, { minutes: entered }),
      }),
    })}
    ${
      type.requireComment && (note || !isLocked)
        ? textField({
            id: commentField(line),
            label: commentFor(type.name),
            isLabelHidden: true,
            value: note,
            change: isLocked ? undefined : (text) => calendar.enter(key, { note: text }),
            longest: LONGEST_NOTE,
            lines: 1,
            placeholder: 'Add comment here',
          })
        : nothing
    }
  </div>`;
}

export function dayActions(calendar: Calendar): TemplateResult {
  const { isLocked } = calendar.verdictOn(calendar.week);
  const isDisabled = isLocked || calendar.linesOn(calendar.day).length === 0;
  return html`<button
      id="btnSubmitTCard"
      ?disabled=${isDisabled}
      @click=${tap(() => calendar.submitTCard())}
    >
      Save and Submit
    </button>
    <button
      id="btnSaveTCard"
      class="main"
      ?disabled=${isDisabled}
      @click=${tap(() => calendar.saveTCard())}
    >
      Save
    </button>`;
}

/** The choice of a week, and the chosen week: its status, and its days with their hours. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { touchesKind } from '../../core/queue/touched-parts.ts';
import { toHHMM } from '../../core/text/hours.ts';
import { tap } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { sayAloud } from '../../kit/news.ts';
import { icon } from '../../kit/views/icons.ts';
import { badge, type Tone } from '../../kit/views/rows.ts';
import type { Unsent } from '../../records/unsent.ts';
import { keyOf, minutesIn } from '../repository.ts';
import type { Verdict } from '../verdicts.ts';
import { DAY_NAMES, firstDay, type Week } from '../weeks.ts';
import { isToday, type Calendar } from './calendar.ts';

export function weekView(calendar: Calendar, unsent: Unsent): TemplateResult {
  const { weeks, week, session } = calendar;
  const index = weeks.indexOf(week);
  const verdict = calendar.verdictOn(week);
  const minutes = week.days.map((day) => (day ? calendar.minutesOn(day) : 0));
  const total = minutes.reduce((sum, one) => sum + one);

  /**
   * What a day with refused hours shows: these hours until the user enters others, or what the server has once
   * the week is submitted.
   */
  function refusedOn(day: Date): number | undefined {
    if (calendar.linesOn(day).some(({ isUnsaved }) => isUnsaved)) return undefined;
    const last = unsent
      .refusedOf([keyOf(day)])
      .findLast(({ write, isWaiting }) => !isWaiting && touchesKind('hours', write));
    return last && (verdict.isLocked ? calendar.minutesOn(day) : minutesIn(last.write));
  }

  async function turnTo(next: Week | undefined): Promise<void> {
    await calendar.switchWeek(next);
    if (next && calendar.week === next) sayAloud(next.label);
  }

  return html`<section class="week" aria-labelledby="weekLabel">
    <div class="weeks">
      ${arrow('prevWeekTCrd', 'back', 'Previous week', () => turnTo(weeks[index - 1]))}
      ${choice({
        id: 'ddWeekTCrd',
        label: 'Week',
        isLabelHidden: true,
        rows: weeks,
        chosen: week,
        textOf: (one) => (calendar.verdictOn(one).isRejected ? `${one.label} Rejected` : one.label),
        groupOf: (one) => String(firstDay(one).getFullYear()),
        choose: (one) => calendar.switchWeek(one),
      })}
      ${arrow('nextWeekTCrd', 'next', 'Next week', () => turnTo(weeks[index + 1]))}
    </div>
    <p>
      <span class="unseen" id="weekLabel">${week.label}</span>
      <strong id="weekRepHrsTCrd">${toHHMM(total)} hours</strong>
      ${statusBadge(verdict)}
      ${unsent.badges(week.days.flatMap((day) => (day ? keyOf(day) : []))).map(badge)}
    </p>
    ${
      verdict.reason && !verdict.isLocked
        ? html`<p id="rejectionReason">${verdict.reason}</p>`
        : nothing
    }
    <div class="days" id="weekTableTCrd">
      ${week.days.map((day, column) => {
        const name = DAY_NAMES[(session.startDay + column) % DAY_NAMES.length]!;
        return day
          ? cell(calendar, day, name, minutes[column]!, refusedOn(day))
          : html`<span class="day">${name}</span>`;
      })}
    </div>
  </section>`;
}

function arrow(id: string, sign: 'back' | 'next', label: string, go: () => unknown) {
  return html`<button class="plain" id=${id} aria-label=${label} @click=${tap(go)}>
    ${icon(sign)}
  </button>`;
}

const TONES: Readonly<Record<string, Tone>> = { approved: 'good', rejected: 'bad' };

/** The status of a week: "Submitted" if it can't be changed, and has no other status yet. */
function statusBadge({ isLocked, status }: Verdict) {
  if (!isLocked && !status) return nothing;
  const word = status.toLowerCase();
  const label = word === 'approved_and_locked' ? 'LOCKED' : status || 'Submitted';
  const tone = TONES[word];
  return html`<span id="cardStatus">
    ${badge({ label, ...(isLocked && { icon: 'lock' }), ...(tone && { tone }) })}
  </span>`;
}

function cell(
  calendar: Calendar,
  day: Date,
  name: string,
  minutes: number,
  refused: number | undefined,
): TemplateResult {
  return html`<button
    class="day"
    aria-current=${isToday(day) ? 'date' : nothing}
    aria-pressed=${day === calendar.day}
    @click=${tap(() => calendar.cellClicked(day))}
  >
    <span>${name}</span><strong>${day.getDate()}</strong>
    <span>${toHHMM(refused ?? minutes).replace(/^0/, '')}</span>
    ${refused === undefined ? nothing : icon('warning', 'Refused')}
  </button>`;
}

/** Draws the pane of a clock: the time, its buttons and, if the user asks for it, a guide to them. */
import { html, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { tap } from '../kit/controls/binding.ts';
import { icon } from '../kit/views/icons.ts';
import { badge } from '../kit/views/rows.ts';
import type { Timer } from './clocks.ts';
import { hintOf, LABELS, type Role, type View, type Words } from './pane.ts';
import { switchToRunning } from './switch.ts';
import './timer.css';

/** Part of the element ids, by the kind of record. */
export type Name = 'Wo' | 'PM' | 'Insp';

/** The last part of the fields' ids; empty for work orders. */
export const endOfIds = (name: Name) => (name === 'Wo' ? '' : name);

interface Pane {
  readonly name: Name;
  readonly words: Words;
  readonly view: View;
  /** Such as 01:05. */
  readonly time: string;
  /** Says what is overdue, if anything. */
  readonly overdue: string | undefined;
  readonly isGuided: boolean;
  readonly toggleGuide: () => void;
  readonly press: (role: Role) => unknown;
}

/** The main button: what the user most likely wants next. */
const MAIN: readonly Role[] = ['ManageWo', 'StartWork', 'StartTimer', 'CommitTimer'];

export function paneView(pane: Pane) {
  const { name, view, overdue, isGuided } = pane;
  return html`<div class="timer" id="li${name}TimeTracking" tabindex="-1">
    ${
      overdue
        ? html`<p id="${name.toLowerCase()}TimerCaptionMsg">
            ${badge({ label: overdue, icon: 'alarm', tone: 'bad' })}
          </p>`
        : nothing
    }
    ${face(pane)}
    ${
      isGuided
        ? html`<h2 id="${name.toLowerCase()}EditHelpOverlay">
            Quick Guide<small>${view.guide}</small>
          </h2>`
        : nothing
    }
    ${repeat(
      view.roles,
      (role) => role,
      (role) => button(role, pane),
    )}
  </div>`;
}

function face({ name, view: { caption, guide }, time, isGuided, toggleGuide }: Pane) {
  const shown = name.toLowerCase();
  const content = html`<strong id="${shown}Timer">${time}</strong>
    ${guide ? icon(isGuided ? 'close' : 'help') : nothing}
    <span id="${shown}TimerCaption">${caption}</span>`;
  if (!guide) return html`<div class="face">${content}</div>`;
  return html`<button
    id="btn${name}HelpTimer"
    class="plain face"
    aria-expanded=${isGuided}
    @click=${toggleGuide}
  >
    ${content}
    <span class="unseen">Quick Guide</span>
  </button>`;
}

function button(role: Role, { name, words, isGuided, press }: Pane) {
  const [hint, more] = hintOf(role, words);
  return html`<div class="action">
    ${
      isGuided
        ? html`<p id="${name.toLowerCase()}${role}HelpBlock"><strong>${hint}</strong>${more}</p>`
        : nothing
    }
    <button
      id="btn${name}${role}"
      class=${MAIN.includes(role) ? 'main' : ''}
      @click=${tap(() => press(role))}
    >
      ${LABELS[role]}
    </button>
  </div>`;
}

/** The sign in a record's header while a clock runs. If it is another record's, a tap leads there. */
export function runningSign(name: Name, { clock, other }: Timer) {
  const id = `topTimerIcon${name}Edit`;
  if (other) {
    return html`<button id=${id} class="ticking" @click=${tap(switchToRunning)}>
      ${icon('timer', LABELS.ManageWo)}
    </button>`;
  }
  if (clock?.status !== 'running') return nothing;
  return html`<span id=${id} class="ticking">${icon('timer', 'Timer running')}</span>`;
}

/**
 * The work clock of a record on its screen: its face and its buttons within reach of the thumb, a
 * guide to them and, once it has stopped, the time on its way to being labor.
 */
import { html, nothing } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { repeat } from 'lit-html/directives/repeat.js';
import type { Building } from '../buildings/building.ts';
import { commit, type Steps } from '../core/store/store.ts';
import { nalert } from '../core/strings/alerts.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { toHHMM } from '../core/text/hours.ts';
import { tap } from '../kit/controls/binding.ts';
import { draft } from '../kit/drafts.ts';
import { say } from '../kit/news.ts';
import { icon } from '../kit/views/icons.ts';
import type { Editor, Places, Scene } from '../records/editor/section.ts';
import { commitTime } from '../records/labor/labor.ts';
import { lastingId } from '../records/reference.ts';
import type { Editable, Write } from '../records/save.ts';
import type { ModuleName } from '../sync/modules.ts';
import { secondsOf, type Clock } from './clock.ts';
import { ClockMoved, turn, type Timer } from './clocks.ts';
import { onTick } from './keep-time.ts';
import { hintOf, LABELS, viewOf, type Role, type View, type Words } from './pane.ts';
import { switchToRunning } from './switch.ts';
import { AS_COUNTED, timeFields, timeOf } from './worked-time.ts';
import './timer.css';

interface Known {
  /** Undefined while the device doesn't have it. */
  readonly building: Building | undefined;
  readonly timer: Timer;
}

interface Timed<T extends Editable, K> {
  readonly module: ModuleName;
  /** Part of the ids of whatever is shown. */
  readonly name: 'Wo' | 'PM' | 'Insp';
  readonly words: Words;
  readonly isOffered: (scene: Scene<T, K>) => boolean;
  readonly isHeld: (record: T) => boolean;
  /** What the first start means to the record itself. */
  readonly begin: (record: T) => Write<T> | undefined;
}

/** What the user most likely wants next. */
const MAIN: readonly Role[] = ['ManageWo', 'StartWork', 'StartTimer', 'CommitTimer'];

export function timerSection<T extends Editable, K extends Known>(timed: Timed<T, K>) {
  const { module, name, words } = timed;
  const shown = name.toLowerCase();
  const field = name === 'Wo' ? '' : name;
  const ids = {
    isBillable: `chkLaborBillable2${field}`,
    recorded: `txtRecordedTime${field}`,
    billable: `txtBillableTime${field}`,
    rate: `ddLaborRate2${field}`,
    markup: `ddLaborMarkup2${field}`,
  };

  return async ({ draftKey, signal, save, redraw }: Editor<T>): Promise<Places<T, K>> => {
    const chosen = await draft(`${draftKey}_time`, AS_COUNTED, signal);
    let isGuided = false;
    /** Who has just stopped the clock sees next what is made of its time. */
    let showsTime = false;
    onTick(redraw, signal);

    /** Nothing is changed, and false, where another window was faster: the screen follows it. */
    async function move(
      record: T,
      status: Clock['status'],
      write?: Write<T>,
      alongside: Steps = [],
    ): Promise<boolean> {
      const steps = [...turn({ id: lastingId(record), module }, status), ...alongside];
      try {
        await (write ? save(write, steps) : commit(steps));
        return true;
      } catch (error) {
        if (error instanceof ClockMoved) return false;
        throw error;
      }
    }

    async function commitClock({ record, timer: { clock }, building }: Scene<T, K>): Promise<void> {
      const taken = chosen.value;
      const time = timeOf(taken, clock!, building);
      if (time.recorded === 0) return nalert(STRINGS.TIME_NOT_ZERO);
      if (!(await move(record, 'commited', commitTime(time), [chosen.removal]))) return;
      await chosen.discard(taken);
      say('Time saved as labor');
    }

    const press: Readonly<Record<Role, (scene: Scene<T, K>) => Promise<unknown>>> = {
      ManageWo: switchToRunning,
      StartWork: ({ record }) => move(record, 'running', timed.begin(record)),
      StartTimer: ({ record }) => move(record, 'running'),
      ResumeTimer: ({ record }) => move(record, 'running'),
      PauseTimer: ({ record }) => move(record, 'paused'),
      async StopTimer({ record }) {
        showsTime = true;
        if (!(await move(record, 'stopped'))) showsTime = false;
      },
      CommitTimer: commitClock,
    };

    function view(scene: Scene<T, K>): View | undefined {
      if (!timed.isOffered(scene)) return undefined;
      const { clock, other } = scene.timer;
      const status = clock?.status ?? 'start';
      return viewOf({ status, hasOther: !!other, isHeld: timed.isHeld(scene.record) }, words);
    }

    function face({ caption, guide }: View, { timer: { clock }, now }: Scene<T, K>) {
      const time = toHHMM(Math.floor((clock ? secondsOf(clock, now) : 0) / 60));
      const content = html`<strong id="${shown}Timer">${time}</strong>
        ${guide ? icon(isGuided ? 'close' : 'help') : nothing}
        <span id="${shown}TimerCaption">${caption}</span>`;
      if (!guide) return html`<div class="face">${content}</div>`;
      return html`<button
        id="btn${name}HelpTimer"
        class="plain face"
        aria-expanded=${isGuided}
        @click=${() => {
          isGuided = !isGuided;
          redraw();
        }}
      >
        ${content}
        <span class="unseen">Quick Guide</span>
      </button>`;
    }

    function button(role: Role, scene: Scene<T, K>) {
      const [hint, more] = hintOf(role, words);
      return html`<div class="action">
        ${
          isGuided
            ? html`<p id="${shown}${role}HelpBlock"><strong>${hint}</strong>${more}</p>`
            : nothing
        }
        <button
          id="btn${name}${role}"
          class=${MAIN.includes(role) ? 'main' : ''}
          @click=${tap(() => press[role](scene))}
        >
          ${LABELS[role]}
        </button>
      </div>`;
    }

    function bringIntoSight(element: Element | undefined): void {
      if (!element || !showsTime) return;
      showsTime = false;
      // It has its place only once all is drawn.
      queueMicrotask(() => element.scrollIntoView());
    }

    return {
      sign({ timer: { clock, other } }) {
        const id = `topTimerIcon${name}Edit`;
        if (other) {
          return html`<button id=${id} class="ticking" @click=${tap(switchToRunning)}>
            ${icon('timer', LABELS.ManageWo)}
          </button>`;
        }
        if (clock?.status !== 'running') return nothing;
        return html`<span id=${id} class="ticking">${icon('timer', 'Timer running')}</span>`;
      },
      next(scene) {
        const now = view(scene);
        if (!now) return nothing;
        return html`<div class="timer" id="li${name}TimeTracking" tabindex="-1">
          ${face(now, scene)}
          ${
            isGuided && now.guide
              ? html`<h2 id="${shown}EditHelpOverlay">Quick Guide<small>${now.guide}</small></h2>`
              : nothing
          }
          ${repeat(
            now.roles,
            (role) => role,
            (role) => button(role, scene),
          )}
        </div>`;
      },
      content(scene) {
        const { clock } = scene.timer;
        if (clock?.status !== 'stopped' || !view(scene)?.roles.includes('CommitTimer')) {
          return nothing;
        }
        return html`<section class="fields" id="divStoppedState${field}" ${ref(bringIntoSight)}>
          ${timeFields(ids, chosen, clock, scene.building, redraw)}
        </section>`;
      },
    };
  };
}

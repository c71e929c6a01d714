/**
 * The work clock on the screen of its record: the pane within reach of the thumb, a sign in the header
 * and, once the clock has stopped, the time on its way to being labor.
 */
import { html, nothing } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { commit, type StoreOps } from '../core/store/store.ts';
import { showFault } from '../kit/controls/fault.ts';
import { toHHMM } from '../core/text/hours.ts';
import { draft } from '../kit/drafts.ts';
import { say, sayAloud } from '../kit/news.ts';
import type { Editor, SectionParts, SectionProps } from '../records/editor/section.ts';
import { commitTime } from '../records/labor/labor.ts';
import { lastingId } from '../records/reference.ts';
import type { Editable, Write } from '../records/save.ts';
import type { ModuleName } from '../sync/modules.ts';
import { secondsOf, type Clock } from './clock.ts';
import { ClockMoved, turn } from './clocks.ts';
import { onTick } from './keep-time.ts';
import { loseTime } from './losing-time.ts';
import { viewOf, viewOfGone, type Role, type View, type Words } from './pane.ts';
import { endOfIds, paneView, runningSign, type Name } from './pane-view.ts';
import { switchToRunning } from './switch.ts';
import { clockStatus, type Clocked } from './tracked.ts';
import {
  AS_COUNTED,
  billedTime,
  faultInTime,
  recordedTime,
  timeOf,
  UNBILLED,
} from './worked-time.ts';

interface Timed<T extends Editable, K> {
  readonly module: ModuleName;
  readonly name: Name;
  readonly words: Words;
  /** Whether the record asks for its clock now; one that was started stays until its time is committed. */
  readonly mayStart: (props: SectionProps<T, K>) => boolean;
  readonly isHeld: (record: T) => boolean;
  /** What the first start means to the record itself. */
  readonly begin: (record: T) => Write<T> | undefined;
  /** What the user is late with, beside the clock. */
  readonly overdue?: (props: SectionProps<T, K>) => string | undefined;
  /** Its hours go as they were recorded, without a rate. */
  readonly isNeverBilled?: boolean;
}

const TURNED = {
  running: 'Timer running',
  paused: 'Timer paused',
  stopped: 'Timer stopped',
} as const;

const shownTime = (clock: Clock | undefined, now: number) =>
  toHHMM(clock ? Math.floor(secondsOf(clock, now) / 60) : 0);

export function timerSection<T extends Editable, K extends Clocked>(timed: Timed<T, K>) {
  const { module, name, words } = timed;

  function view(props: SectionProps<T, K>): View | undefined {
    const status = clockStatus(props);
    if (!status || (status === 'start' && !timed.mayStart(props))) return undefined;
    const hasOther = props.timer.other !== undefined;
    return viewOf({ status, hasOther, isHeld: timed.isHeld(props.record) }, words);
  }

  return async ({ draftKey, signal, save, redraw }: Editor<T>): Promise<SectionParts<T, K>> => {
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
      alongside: StoreOps = [],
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

    async function turnTo(
      record: T,
      status: keyof typeof TURNED,
      write?: Write<T>,
    ): Promise<boolean> {
      const hasTurned = await move(record, status, write);
      if (hasTurned) sayAloud(TURNED[status]);
      return hasTurned;
    }

    async function commitClock({
      record,
      timer: { clock },
      building,
    }: SectionProps<T, K>): Promise<void> {
      const taken = chosen.value;
      const counted = timeOf(taken, clock!, building);
      const time = timed.isNeverBilled ? { ...counted, charge: UNBILLED } : counted;
      const fault = faultInTime(name, time);
      if (fault) return showFault(fault);
      if (!(await move(record, 'commited', commitTime(time), [chosen.removal]))) return;
      await chosen.discard(taken);
      say('Time saved as labor');
    }

    async function discardClock({ timer: { clock } }: SectionProps<T, K>): Promise<void> {
      const lost = await loseTime(clock);
      if (!lost) return;
      await commit(lost);
      await chosen.discard();
    }

    const press: Readonly<Record<Role, (props: SectionProps<T, K>) => Promise<unknown>>> = {
      ManageWo: switchToRunning,
      StartWork: ({ record }) => turnTo(record, 'running', timed.begin(record)),
      StartTimer: ({ record }) => turnTo(record, 'running'),
      ResumeTimer: ({ record }) => turnTo(record, 'running'),
      PauseTimer: ({ record }) => turnTo(record, 'paused'),
      async StopTimer({ record }) {
        showsTime = true;
        if (!(await turnTo(record, 'stopped'))) showsTime = false;
      },
      CommitTimer: commitClock,
      DiscardTimer: discardClock,
    };

    function toggleGuide(): void {
      isGuided = !isGuided;
      redraw();
    }

    function bringIntoSight(element: Element | undefined): void {
      if (!element || !showsTime) return;
      showsTime = false;
      // It has its place only once all is drawn.
      queueMicrotask(() => element.scrollIntoView());
    }

    function pane(props: SectionProps<T, K>, shown: View | undefined) {
      if (!shown) return nothing;
      return paneView({
        name,
        words,
        view: shown,
        time: shownTime(props.timer.clock, props.now),
        overdue: timed.overdue?.(props),
        isGuided: isGuided && shown.guide !== '',
        toggleGuide,
        press: (role) => press[role](props),
      });
    }

    return {
      sign: ({ timer }) => runningSign(name, timer),
      next: (props) => pane(props, view(props)),
      gone: (props) => pane(props, viewOfGone(props.timer.clock?.status ?? 'start')),
      content(props) {
        const { timer, building } = props;
        const { clock } = timer;
        if (!clock || !view(props)?.roles.includes('CommitTimer')) return nothing;
        const stopped = { name, clock, building, chosen, redraw };
        return html`<section
          class="fields"
          id="divStoppedState${endOfIds(name)}"
          ${ref(bringIntoSight)}
        >
          ${recordedTime(stopped)} ${timed.isNeverBilled ? nothing : billedTime(stopped)}
        </section>`;
      },
    };
  };
}

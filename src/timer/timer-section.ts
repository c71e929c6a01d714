/**
 * The work clock on a record's screen: its pane within reach of the thumb, a sign in the header and, once the
 * clock was stopped, the fields for its time.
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
import { ClockConflict, setClockStatus } from './clocks.ts';
import { onTick } from './keep-time.ts';
import { confirmDiscard } from './losing-time.ts';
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
  /** Whether the clock may be started now. One that was started stays until its time is committed. */
  readonly mayStart: (props: SectionProps<T, K>) => boolean;
  readonly isHeld: (record: T) => boolean;
  /** The change of the record when its clock is started for the first time. */
  readonly begin: (record: T) => Write<T> | undefined;
  /** Says what is overdue on the record, if anything. */
  readonly overdue?: (props: SectionProps<T, K>) => string | undefined;
  /** Whether the time is committed as recorded, without a rate. */
  readonly isNeverBilled?: boolean;
}

const ANNOUNCEMENTS = {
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
    /** After the user has stopped the clock, the screen scrolls to the fields for its time. */
    let showsTime = false;
    onTick(redraw, signal);

    /** Changes the clock's status. False if another window was faster: then nothing is changed. */
    async function changeStatus(
      record: T,
      status: Clock['status'],
      write?: Write<T>,
      alongside: StoreOps = [],
    ): Promise<boolean> {
      const ops = [...setClockStatus({ id: lastingId(record), module }, status), ...alongside];
      try {
        await (write ? save(write, ops) : commit(ops));
        return true;
      } catch (error) {
        if (error instanceof ClockConflict) return false;
        throw error;
      }
    }

    async function changeAndSay(
      record: T,
      status: keyof typeof ANNOUNCEMENTS,
      write?: Write<T>,
    ): Promise<boolean> {
      const isChanged = await changeStatus(record, status, write);
      if (isChanged) sayAloud(ANNOUNCEMENTS[status]);
      return isChanged;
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
      if (!(await changeStatus(record, 'commited', commitTime(time), [chosen.removal]))) return;
      await chosen.discard(taken);
      say('Time saved as labor');
    }

    async function discardClock({ timer: { clock } }: SectionProps<T, K>): Promise<void> {
      const removal = await confirmDiscard(clock);
      if (!removal) return;
      await commit(removal);
      await chosen.discard();
    }

    const press: Readonly<Record<Role, (props: SectionProps<T, K>) => Promise<unknown>>> = {
      ManageWo: switchToRunning,
      StartWork: ({ record }) => changeAndSay(record, 'running', timed.begin(record)),
      StartTimer: ({ record }) => changeAndSay(record, 'running'),
      ResumeTimer: ({ record }) => changeAndSay(record, 'running'),
      PauseTimer: ({ record }) => changeAndSay(record, 'paused'),
      async StopTimer({ record }) {
        showsTime = true;
        if (!(await changeAndSay(record, 'stopped'))) showsTime = false;
      },
      CommitTimer: commitClock,
      DiscardTimer: discardClock,
    };

    function toggleGuide(): void {
      isGuided = !isGuided;
      redraw();
    }

    function scrollToTime(element: Element | undefined): void {
      if (!element || !showsTime) return;
      showsTime = false;
      // It is in its place only after everything was drawn.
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
          ${ref(scrollToTime)}
        >
          ${recordedTime(stopped)} ${timed.isNeverBilled ? nothing : billedTime(stopped)}
        </section>`;
      },
    };
  };
}

/**
 * What the pane of a clock says, and which buttons it has. This depends only on the clock's status, on
 * whether another clock runs, and on whether the record is on hold.
 */
import type { Status } from './clock.ts';

/** What can be done with a clock. These names are part of the buttons' ids. */
export type Role =
  | 'ManageWo'
  | 'StartWork'
  | 'PauseTimer'
  | 'StopTimer'
  | 'StartTimer'
  | 'ResumeTimer'
  | 'CommitTimer'
  | 'DiscardTimer';

export interface View {
  readonly caption: string;
  /** The title of the guide; '' if there is none. */
  readonly guide: string;
  readonly roles: readonly Role[];
}

/** The guide's words for a kind of record. */
export interface Words {
  /** In "Start Work begins the work order". */
  readonly record: string;
  /** In "Starting the Work Order Timer". */
  readonly timer: string;
  /** In "Timer Stopped-Complete WO". */
  readonly short: string;
}

interface State {
  readonly status: Status;
  /** Whether the clock of another record runs. */
  readonly hasOther: boolean;
  readonly isHeld: boolean;
}

/** Undefined once the time is committed: then there is no pane. */
export function viewOf({ status, hasOther, isHeld }: State, words: Words): View | undefined {
  if (status === 'commited') return undefined;
  if (hasOther) {
    return {
      caption: 'Another timer is running',
      guide: 'Timer running for another task',
      roles: ['ManageWo'],
    };
  }
  if (isHeld) return { caption: 'On Hold', guide: '', roles: [] };
  const views: Readonly<Record<typeof status, View>> = {
    start: {
      caption: 'Keep track of your time',
      guide: `Starting the ${words.timer} Timer`,
      roles: ['StartWork'],
    },
    running: {
      caption: 'Logging time',
      guide: 'Pausing and Stopping the Timer',
      roles: ['PauseTimer', 'StopTimer'],
    },
    paused: {
      caption: 'Paused',
      guide: 'Resuming and Stopping the Timer',
      roles: ['StartTimer', 'StopTimer'],
    },
    stopped: {
      caption: 'Timer Stopped',
      guide: `Timer Stopped-Complete ${words.short}`,
      roles: ['ResumeTimer', 'CommitTimer'],
    },
  };
  return views[status];
}

/** The same for a record that the server no longer has: its time can't be committed as labor. */
export function viewOfGone(status: Status): View | undefined {
  if (status === 'start' || status === 'commited') return undefined;
  return {
    caption: 'Its hours can’t be committed any more',
    guide: '',
    roles: status === 'running' ? ['PauseTimer', 'DiscardTimer'] : ['DiscardTimer'],
  };
}

export const LABELS: Readonly<Record<Role, string>> = {
  ManageWo: 'Switch to Running Timer',
  StartWork: 'Start Work',
  PauseTimer: 'Pause Work',
  StopTimer: 'Stop Work',
  StartTimer: 'Resume Work',
  ResumeTimer: 'Resume',
  CommitTimer: 'Commit',
  DiscardTimer: 'Discard Timer',
};

/** The guide's text for a button: a short line, and then the details. */
export function hintOf(role: Role, { record }: Words): readonly [string, string?] {
  const hints: Readonly<Partial<Record<Role, readonly [string, string?]>>> = {
    ManageWo: [
      'Switch to Running Timer',
      'You can only have one Timer running at a time. Clicking this button will take you to the task that is still active, where you can pause or stop its timer.',
    ],
    StartWork: [
      `Start Work begins ${record} and starts the timer`,
      'The timer will begin running. You can pause the timer at any time.',
    ],
    PauseTimer: [
      'Pause Work stops the timer when you are not working on this task',
      'Click again to resume the timer',
    ],
    StopTimer: [
      'Stop Work will stop the timer when work is complete',
      'After stopping, you will have the option to Resume, Commit or Override the timer',
    ],
    StartTimer: ['Resume Work runs timer from where it was left off'],
    ResumeTimer: ['Resume runs timer from where it was left off'],
    CommitTimer: [
      'Commit will log the time shown as labor',
      'Time shown will be a part of the official labor hours logged for this task',
    ],
  };
  return hints[role] ?? [LABELS[role]];
}

/** All changes of an impairment: what is sent to the server, and how the record changes. */
import { addition, CLOSE } from '../../core/queue/touched-parts.ts';
import { dateToQor } from '../../core/text/dates.ts';
import { pendingEntry } from '../../records/history.ts';
import type * as records from '../../records/save.ts';
import type { PickedTask } from '../../records/module-links.ts';
import { durationOf, momentText, type Impairment } from '../impairment.ts';
import { inHours } from '../times.ts';

type Write = records.Write<Impairment>;

export const restore: Write = {
  parameters: { fsbmt: 'resolveImpairment', comment: '' },
  touches: CLOSE,
  // Nothing has to arrive first.
  dependsOn: [],
  change: (impairment, at) => ({
    ...impairment,
    isRestored: true,
    status: 'Restored',
    dateRestored: dateToQor(at),
  }),
  pending: 'Impairment restored.',
};

/** Adds `minutes` to its duration; `restored` is the new expected end. */
export const extend = (minutes: number, restored: number): Write => ({
  parameters: {
    // The server's own spelling.
    fsbmt: 'extendImpairent',
    ...inHours(minutes, 'impDurationHours', 'impDurationMins'),
    comment: 'Impairment extended from mobile.',
  },
  touches: 'expected end',
  change: (impairment) => ({
    ...impairment,
    status: 'Extended',
    ...inHours(durationOf(impairment) + minutes, 'durationHours', 'durationMinutes'),
    estimatedDateRestored: momentText(restored),
  }),
  pending: 'Impairment extended.',
});

export const addComment = (comment: string): Write => ({
  parameters: { fsbmt: 'submitAddImpairmentComment', comment },
  touches: addition('comment'),
  change: (impairment, at) => ({
    ...impairment,
    comments: [pendingEntry(comment, at), ...impairment.comments],
  }),
  pending: 'Added comment.',
});

export const linkTask = ({ id, name }: PickedTask): Write => ({
  parameters: { fsbmt: 'saveLinkedTask', linkedTaskNum: id },
  touches: 'task',
  formValues: [['Linked Task', `#${id} ${name}`]],
  change: (impairment) => ({ ...impairment, linkedTaskId: id, linkedTaskName: name }),
  pending: `Added Linked Task #${id}`,
});

export const delinkTask = ({ linkedTaskId }: Impairment): Write => ({
  parameters: { fsbmt: 'removeLinkedTask' },
  touches: 'task',
  change: (impairment) => ({ ...impairment, linkedTaskId: '', linkedTaskName: '' }),
  pending: `Removed Linked Task #${linkedTaskId}`,
});

/** One PM task on a page of its own. */
import { bindEvent, getDOM, show } from '../../kit/controls/binding.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { editRecord } from '../../records/editor/editor.ts';
import type { PickedTask } from '../../records/module-links.ts';
import { pmTasks } from '../repository.ts';
import { PM_TASK } from './editor.ts';
import markup from './pm-edit-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pagePMEdit: {
      /** Its number or the placeholder under which a phone created it. */
      readonly id: string;
      /** Whether the user is picking a task for another record. */
      readonly isPicking?: boolean;
    };
  }
  interface Answers {
    pagePMEdit: PickedTask;
  }
}

export function pagePMEditLoaded({ args, answer, leave, signal }: OpenPage<'pagePMEdit'>): void {
  const { id, isPicking = false } = args;
  show('divLinkTaskPM', isPicking);
  bindEvent('btnLinkTaskPM', 'click', async () => {
    const task = await pmTasks.read(id);
    if (task) await answer({ id: task.serviceRequestId, name: task.taskName });
  });
  const host = {
    title: getDOM('PMEditTitle'),
    signs: getDOM('pmSigns'),
    content: getDOM('pagePMEditContent'),
    actions: getDOM('pmActions'),
    leave,
  };
  void editRecord(PM_TASK, host, id, signal);
}

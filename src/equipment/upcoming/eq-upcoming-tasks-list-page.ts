/** The page with the tasks that are planned for a piece of equipment, and not issued yet. */
import { formatDate, formatTime, parseQorDate } from '../../core/text/dates.ts';
import { getDOM, show } from '../../kit/controls/binding.ts';
import { transition, type Visit } from '../../kit/pages.ts';
import { CRITICAL, row } from '../../kit/views/rows.ts';
import { showList } from '../../records/list/list.ts';
import type { MachineOfBuilding } from '../../records/module-links.ts';
import markup from './eq-upcoming-tasks-list-page.html?raw';
import { plannedFor, renewPlanned } from './upcoming.ts';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageEqUpcomingTasksList: MachineOfBuilding;
  }
}

export async function pageEqUpcomingTasksListShown({
  args,
  signal,
}: Visit<'pageEqUpcomingTasksList'>): Promise<void> {
  const [content, spinner] = [getDOM('eqUpcomingContent'), getDOM('eqLoading2')];
  await showList(
    {
      id: 'upcomingTasksList',
      noun: 'upcoming tasks',
      rows: plannedFor(args),
      renew: () => renewPlanned(args),
      arrange: (tasks) => tasks,
      idOf: ({ id }) => id,
      row(task) {
        const start = parseQorDate(task.startDate);
        return row({
          title: task.taskName,
          lines: [task.equipment, task.buildingName, task.equipmentLocation],
          when: start ? ['Start', formatDate(start), formatTime(start)] : [],
          badges: [...(task.isCritical ? [CRITICAL] : []), ...(task.isFired ? [FIRED] : [])],
          isCritical: task.isCritical,
          open: () => transition('pageFireTaskEdit', { ...args, task }),
        });
      },
    },
    content,
    (isLoading) => show(spinner, isLoading),
    signal,
  );
}

export const FIRED = { label: 'Fired', icon: 'check', tone: 'good' } as const;

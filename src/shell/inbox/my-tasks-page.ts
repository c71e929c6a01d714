/** The work that was given to the user, of every kind. */
import { html, nothing } from 'lit-html';
import { getPMO } from '../../core/session/session.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { Stored } from '../../core/store/stored.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { record } from '../../core/text/decode.ts';
import { getDOM, show } from '../../kit/controls/binding.ts';
import { tick } from '../../kit/controls/fields.ts';
import type { Visit } from '../../kit/pages.ts';
import { row } from '../../kit/views/rows.ts';
import { removeFiltersHint } from '../../records/list/filters.ts';
import { showList } from '../../records/list/list.ts';
import { isOpenable } from '../../records/modules.ts';
import { loadMyTasks, myTasks } from '../../records/my-tasks.ts';
import { TASK_MODULES, type MyTask } from '../../records/stored-tasks.ts';
import { isPlaceholder } from '../../records/reference.ts';
import { renewList } from '../../sync/engine/fresh.ts';
import { dayOf, newestFirst, rowOf } from './by-day.ts';
import markup from './my-tasks-page.html?raw';
import './my-tasks-page.css';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageMyTasks: void;
  }
}

/** The kinds of tasks; `filter` says whether the user wants to see them. */
const KINDS = {
  'Work Order': {
    label: 'Work Orders',
    filter: 'loadWOs',
    id: 'btnFilterWOsMyTasks',
    created: STRINGS.NEW_WO,
  },
  PM: { label: 'PM', filter: 'loadPMs', id: 'btnFilterPMsMyTasks', created: STRINGS.NEW_PM },
  Inspection: {
    label: 'Inspections',
    filter: 'loadInsp',
    id: 'btnFilterInspectionsMyTasks',
    created: STRINGS.NEW_INSP,
  },
} as const;
const TYPES = Object.keys(KINDS) as (keyof typeof KINDS)[];

type Filters = Readonly<Record<(typeof KINDS)[keyof typeof KINDS]['filter'], boolean>>;

const ALL: Filters = { loadWOs: true, loadPMs: true, loadInsp: true };
const storedFilters = new Stored<Filters>(
  () => `myTasksFilterState${getPMO().id}`,
  (json) => ({ ...ALL, ...record(json) }),
  ALL,
);

export async function pageMyTasksShown({ signal }: Visit<'pageMyTasks'>): Promise<void> {
  const [content, spinner] = [getDOM('myTasksContent'), getDOM('loadingMyTasks')];
  const types = TYPES.filter((type) => isOpenable(TASK_MODULES[type]));
  let filters = await storedFilters.read();
  // With one kind alone there is nothing to choose.
  const mayChoose = types.length > 1;
  const isWanted = ({ objectType }: MyTask) => !mayChoose || filters[KINDS[objectType].filter];

  function choose(changes: Partial<Filters>, redraw: () => void): void {
    filters = { ...filters, ...changes };
    redraw();
    void tryStore(storedFilters.write(filters));
  }

  await showList(
    {
      id: 'myTasksList',
      noun: 'tasks',
      canGrow: () => true,
      rows: myTasks,
      // In ON-DEMAND mode no refresh would fetch them.
      renew: () => renewList(myTasks.key, loadMyTasks, { isAskedFor: true }),
      controls: (redraw) =>
        mayChoose ? choices(types, filters, (changes) => choose(changes, redraw)) : nothing,
      hint: ({ hidden, redraw }) => removeFiltersHint(hidden, () => choose(ALL, redraw)),
      arrange: (tasks) => newestFirst(tasks.filter(isWanted)),
      heading: dayOf,
      idOf: ({ serviceRequestId }) => serviceRequestId,
      row: (task, _, props) =>
        row({
          ...rowOf(
            TASK_MODULES[task.objectType],
            task.serviceRequestId,
            task.buildingName,
            task,
            props,
          ),
          title: titleOf(task),
        }),
    },
    content,
    (isLoading) => show(spinner, isLoading),
    signal,
  );
}

function choices(
  types: typeof TYPES,
  filters: Filters,
  choose: (changes: Partial<Filters>) => void,
) {
  return html`<fieldset class="choices">
    <legend class="unseen">Show</legend>
    ${types.map((type) => {
      const { id, label, filter } = KINDS[type];
      return tick({
        id,
        label,
        isTicked: filters[filter],
        change: (isShown) => choose({ [filter]: isShown }),
      });
    })}
  </fieldset>`;
}

function titleOf({ serviceRequestId, objectType, taskDescription }: MyTask) {
  const name = isPlaceholder(serviceRequestId) ? KINDS[objectType].created : serviceRequestId;
  if (!taskDescription) return name;
  return html`<span class="number">${name} - </span>${taskDescription}`;
}

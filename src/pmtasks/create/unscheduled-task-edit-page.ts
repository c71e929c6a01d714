/** The form of an unscheduled PM task that is created from another record. */
import { html, render } from 'lit-html';
import type { Building } from '../../buildings/building.ts';
import { buildingSource } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { textField } from '../../kit/controls/fields.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { loading } from '../../kit/views/states.ts';
import { newRecord } from '../../records/new-record.ts';
import { watch } from '../../records/watch.ts';
import { isPlaceholder, lastingId } from '../../records/reference.ts';
import type { Alongside } from '../../records/save.ts';
import type { TaskSeed } from '../../records/module-links.ts';
import { assigneeChoice, assigneeIn } from '../assignee-choice.ts';
import type { PMTask } from '../pm-task.ts';
import { pmTasks } from '../repository.ts';
import { faultIn, newTaskOf, type Entered } from './new-task.ts';
import markup from './unscheduled-task-edit-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageUnscheduledTaskEdit: { readonly seed: TaskSeed; readonly alongside: Alongside };
  }
  interface Answers {
    pageUnscheduledTaskEdit: PMTask;
  }
}

export async function pageUnscheduledTaskEditLoaded({
  args: { seed, alongside },
  answer,
  signal,
}: OpenPage<'pageUnscheduledTaskEdit'>): Promise<void> {
  const { opener, answerId, name, notes } = seed;
  const { serviceRequestId: id, buildingId } = opener;
  const [content, button] = [
    getDOM('unscheduledTaskContent'),
    getDOM('btnCreateNewUnscheduledTask'),
  ];
  const number = isPlaceholder(id) ? '' : ` #${id}`;
  render(
    html`Add Unscheduled Task<small>for Inspection${number}</small>`,
    getDOM('inspUnscheduledTaskTitle'),
  );
  render(loading(), content);

  const untouched: Entered = { name, notes, assignee: getPMO().lprty, days: '1' };
  const task = await newRecord(
    pmTasks,
    {
      draftKey: `newPM_${lastingId(opener)}_${answerId}`,
      marker: 'VANTROIDENTUT',
      noun: 'PM task',
      untouched,
      content,
      created: answer,
    },
    signal,
  );
  const { typed } = task;
  let building: Building | undefined;
  const chosen = () => assigneeIn(building, typed.value.assignee);

  function draw(): void {
    const entered = typed.value;
    render(
      html`<div class="fields">
        ${textField({
          id: 'txtNameAddUnscheduledTask',
          label: 'NAME',
          isRequired: true,
          longest: 100,
          value: entered.name,
          change: (name) => typed.change({ name }),
        })}
        ${assigneeChoice({
          id: 'ddAssignToAddUnscheduledTask',
          building,
          chosen: chosen(),
          choose(one) {
            typed.change({ assignee: one.id });
            draw();
          },
        })}
        ${textField({
          id: 'txtDaysAddUnscheduledTask',
          label: 'DAYS TO COMPLETE',
          isRequired: true,
          keyboard: 'numeric',
          value: entered.days,
          change: (days) => typed.change({ days }),
        })}
        ${textField({
          id: 'txtNotesAddUnscheduledTask',
          label: 'NOTES',
          lines: 5,
          value: entered.notes,
          change: (notes) => typed.change({ notes }),
        })}
      </div>`,
      content,
    );
  }
  await watch(
    buildingSource(buildingId),
    (now) => {
      building = now;
      draw();
    },
    signal,
  );

  bindEvent(button, 'click', () =>
    task.create(() => {
      const assignee = chosen();
      return faultIn(typed.value, assignee) ?? newTaskOf(seed, typed.value, assignee!, alongside);
    }, 'Task created'),
  );
}

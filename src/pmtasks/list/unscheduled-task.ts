/** The form that adds an unscheduled task for a machine. It is listed once the server has created it. */
import { html, render } from 'lit-html';
import type { Building } from '../../buildings/building.ts';
import { buildingSource } from '../../buildings/buildings.ts';
import { makeCall } from '../../core/queue/queue.ts';
import { addition } from '../../core/queue/touched-parts.ts';
import { getPropsReq } from '../../core/queue/write.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { tap } from '../../kit/controls/binding.ts';
import { readFormValues } from '../../kit/controls/form-values.ts';
import { showFault } from '../../kit/controls/fault.ts';
import { textField } from '../../kit/controls/fields.ts';
import { draft } from '../../kit/drafts.ts';
import { say } from '../../kit/news.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { refusedRows } from '../../records/refused-rows.ts';
import { watch } from '../../records/watch.ts';
import { Unsent } from '../../records/unsent.ts';
import { equipmentReference, referenceParameters } from '../../records/reference.ts';
import type { MachineOfBuilding } from '../../records/module-links.ts';
import { assigneeChoice, assigneeIn } from '../assignee-choice.ts';

const NOTHING = { name: '', assignee: '0', days: '1', notes: '' };
type Field = keyof typeof NOTHING;

export async function offerUnscheduled(
  content: HTMLElement,
  { id, buildingId }: MachineOfBuilding,
  { leave, signal }: OpenPage<'pagePMList'>,
): Promise<void> {
  const typed = await draft(`unscheduled_${id}`, NOTHING, signal);
  const startsOpen = typed.isUnsaved;
  const recordKey = `unscheduled_${id}`;
  const unsent = new Unsent();
  let building: Building | undefined;
  const chosen = () => assigneeIn(building, typed.value.assignee);

  async function add(): Promise<void> {
    const entered = typed.value;
    const assignee = chosen();
    if (!entered.name.trim()) return showFault({ text: STRINGS.ENTER_NAME, field: 'txtNameEQ2' });
    if (!assignee || assignee.id === '0') {
      return showFault({ text: STRINGS.SELECT_ASSIGNEE2, field: 'ddAssignToEQ2' });
    }
    const parameters = {
      subTT: 'UpdatePM',
      fsbmt: 'parseUnscheduledByEquipment' as const,
      task_name: entered.name,
      assign_to: assignee.id,
      id_site: buildingId,
      qorpmdays: entered.days,
      qorpmnotes: entered.notes,
      tz: Date.now(),
      extMappings: 1,
      ...referenceParameters(equipmentReference(id)),
    };
    const write = getPropsReq(parameters, {
      module_name: 'pms',
      recordKey,
      touches: addition('task'),
      formValues: readFormValues(content),
    });
    if (!(await typed.save(entered, (removal) => makeCall(write, [removal])))) return;
    say('Unscheduled task added');
    await leave();
  }

  const text = (field: Field, label: string, elementId: string, longest: number) =>
    textField({
      id: elementId,
      label,
      value: typed.value[field],
      change: (value) => typed.change({ [field]: value }),
      longest,
      isRequired: field === 'name',
      keyboard: field === 'days' ? 'numeric' : undefined,
    });

  function draw(): void {
    render(
      html`${refusedRows(unsent.refusedOf([recordKey]))}
        <details id="liEQAddTask2" ?open=${startsOpen}>
          <summary><h2>Add Unscheduled Task</h2></summary>
          <div class="fields">
            ${text('name', 'NAME', 'txtNameEQ2', 100)}
            ${assigneeChoice({
              id: 'ddAssignToEQ2',
              building,
              chosen: chosen(),
              choose(one) {
                typed.change({ assignee: one.id });
                draw();
              },
            })}
            ${text('days', 'DAYS TO COMPLETE', 'txtDaysEQ2', 200)}
            ${text('notes', 'NOTES', 'txtNotesEQ2', 200)}
            <button id="btnAddTaskEQ2" @click=${tap(add)}>Add Unscheduled Task</button>
          </div>
        </details>`,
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
  unsent.follow(draw, signal);
}

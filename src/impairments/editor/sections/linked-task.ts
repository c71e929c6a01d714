/** The PM task that is linked to an impairment. */
import { agreesToLose } from '../../../kit/dialogs.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { html } from 'lit-html';
import { linkedTask } from '../../linked-task.ts';
import { delinkTask, linkTask } from '../changes.ts';
import type { Editor, Props } from '../section.ts';

export function task({ save }: Editor) {
  return ({ record: impairment }: Props) => {
    const { linkedTaskId: id, linkedTaskName: name, status } = impairment;

    async function delink(): Promise<void> {
      if (!(await agreesToLose(STRINGS.TASK_DELINKED))) return;
      await save(delinkTask(impairment));
    }

    return html`<details id="liImpEditLinkedTasks" open>
      <summary><h2>Linked Tasks</h2></summary>
      ${linkedTask({
        suffix: 'ImpEdit',
        buildingId: impairment.site,
        task: id ? { id, name } : undefined,
        mayChange: status !== 'Restored',
        link: (picked) => save(linkTask(picked)),
        delink,
      })}
    </details>`;
  };
}

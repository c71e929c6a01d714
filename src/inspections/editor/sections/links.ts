/** The work orders and tasks that came of an inspection's answers. */
import { html, nothing } from 'lit-html';
import { REFUSED, row } from '../../../kit/views/rows.ts';
import { isOpenable, moduleNamed, open } from '../../../records/modules.ts';
import { isPlaceholder } from '../../../records/reference.ts';
import { withRefusedLinks } from '../../../records/refused.ts';
import type { Inspection } from '../../inspection.ts';
import { decodeLinked, type LinkedTask } from '../../question.ts';
import type { Scene } from '../section.ts';

interface Linked {
  readonly section: string;
  readonly list: string;
  readonly title: string;
  /** In the place of a number that it hasn't got yet. */
  readonly pending: string;
  readonly module: 'workorders' | 'pms';
  readonly tasksOf: (inspection: Inspection) => readonly LinkedTask[];
}

const questionsOf = ({ headerQuestions, bodyQuestions }: Inspection) => [
  ...headerQuestions,
  ...bodyQuestions,
];

const LINKED: readonly Linked[] = [
  {
    section: 'liWorkOrdersInsp',
    list: 'workordersListInsp',
    title: 'Work Orders',
    pending: 'Pending WO',
    module: 'workorders',
    tasksOf: (inspection) =>
      inspection.isDynamicInspection
        ? inspection.assocWorkOrders
        : questionsOf(inspection).flatMap(({ assocWorkOrders }) => assocWorkOrders),
  },
  {
    section: 'liTasksInsp',
    list: 'tasksListInsp',
    title: 'Tasks',
    pending: 'Pending Task',
    module: 'pms',
    tasksOf: (inspection) => questionsOf(inspection).flatMap(({ assocPMs }) => assocPMs),
  },
];

export const links = ({ record, session, refused }: Scene) =>
  LINKED.map(({ section, list, title, pending, module, tasksOf }) => {
    const key = moduleNamed(module)?.records?.key;
    const noes = refused.filter(
      ({ call: { creates, recordKey } }) => creates && recordKey === key?.(creates),
    );
    const tasks = withRefusedLinks(tasksOf(record), noes, decodeLinked);
    if (tasks.length === 0) return nothing;
    const leads = isOpenable(module) && !(module === 'workorders' && session.vendorEmployee);
    return html`<details id=${section}>
      <summary>
        <h2>${title}</h2>
        <span class="count">${tasks.length}</span>
      </summary>
      <ul class="rows" id=${list}>
        ${tasks.map(({ serviceRequestId: id, categoryIssue, status, assignedTo }) => {
          const number = isPlaceholder(id) ? pending : `#${id}`;
          return row({
            title: categoryIssue || number,
            lines: categoryIssue ? [number, assignedTo] : [assignedTo],
            when: [status],
            badges: noes.some(({ call }) => call.creates === id) ? [REFUSED] : [],
            open: leads ? () => open(module, id, { backHere: true }) : undefined,
          });
        })}
      </ul>
    </details>`;
  });

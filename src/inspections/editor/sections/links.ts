/** The work orders and tasks that were created from an inspection's answers. */
import { html, nothing } from 'lit-html';
import { linkedRows } from '../../answering/linked-rows.ts';
import type { Inspection } from '../../inspection.ts';
import type { LinkedTask } from '../../question.ts';
import type { Props } from '../section.ts';

interface Linked {
  readonly section: string;
  readonly list: string;
  readonly title: string;
  readonly module: 'workorders' | 'pms';
  readonly linksOf: (inspection: Inspection) => readonly LinkedTask[];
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
    module: 'workorders',
    linksOf: (inspection) =>
      inspection.isDynamicInspection
        ? inspection.assocWorkOrders
        : questionsOf(inspection).flatMap(({ assocWorkOrders }) => assocWorkOrders),
  },
  {
    section: 'liTasksInsp',
    list: 'tasksListInsp',
    title: 'Tasks',
    module: 'pms',
    linksOf: (inspection) => questionsOf(inspection).flatMap(({ assocPMs }) => assocPMs),
  },
];

export const links = (props: Props) =>
  LINKED.map(({ section, list, title, module, linksOf }) => {
    const rows = linkedRows(module, linksOf(props.record), props);
    if (rows.length === 0) return nothing;
    return html`<details id=${section}>
      <summary>
        <h2>${title}</h2>
        <span class="count">${rows.length}</span>
      </summary>
      <ul class="rows" id=${list}>
        ${rows}
      </ul>
    </details>`;
  });

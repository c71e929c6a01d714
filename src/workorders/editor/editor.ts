/** What the screen of a work order is made of. */
import { html } from 'lit-html';
import { getChargedBuilding } from '../../buildings/charges.ts';
import type { RecordScreen } from '../../records/editor/editor.ts';
import { historySection } from '../../records/editor/history-section.ts';
import { payersOf } from '../../records/labor/payers.ts';
import { reloadWorkOrders, updateSingleWO } from '../loaders.ts';
import { workOrders } from '../repository.ts';
import { WORK_ORDERS } from '../saving.ts';
import type { WorkOrder } from '../work-order.ts';
import type { Known, Scene } from './section.ts';
import { commentSection } from './sections/add-comment.ts';
import { detailsSection } from './sections/details.ts';
import { laborByHand } from './sections/labor.ts';
import { nextStep, scheduled } from './sections/next-step.ts';
import { customQuestions, formData } from './sections/questions.ts';
import { summary } from './sections/summary.ts';
import { statusSection } from './sections/update-status.ts';
import './editor.css';

const HISTORY = { section: 'liHistory', list: 'historyList' };
const history = ({ record, isUnsent }: Scene) => historySection(HISTORY, record.history, isUnsent);

export const WORK_ORDER: RecordScreen<WorkOrder, Known> = {
  name: 'wo',
  noun: 'work order',
  kind: { ...WORK_ORDERS, read: workOrders.read, renew: updateSingleWO },
  async know({ buildingId, tenantId }) {
    const building = await getChargedBuilding(buildingId, tenantId);
    return { building, payers: await payersOf(building) };
  },
  title: ({ buildingName, suite, floor, location }) =>
    html`${buildingName}<small>${[suite, floor, location].filter(Boolean).join(' : ')}</small>`,
  next: nextStep,
  sections: [
    () => summary,
    () => scheduled,
    commentSection,
    laborByHand,
    formData,
    customQuestions,
    detailsSection,
    statusSection,
    () => history,
  ],
  reload: reloadWorkOrders,
};

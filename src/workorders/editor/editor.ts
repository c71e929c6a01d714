/** Defines the screen of a work order: its sections and the data they need. */
import { html } from 'lit-html';
import { sayPlace } from '../../buildings/place.ts';
import { getBuildingTag } from '../../buildings/buildings.ts';
import { getChargedBuilding } from '../../buildings/charges.ts';
import { tenantsKey } from '../../buildings/tenants.ts';
import { commit } from '../../core/store/store.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { filesSection } from '../../photos/files-section.ts';
import { filesOfRecord, pendingPhotosKey } from '../../photos/pending-photos.ts';
import type { RecordScreen } from '../../records/editor/editor.ts';
import { historySection } from '../../records/editor/history-section.ts';
import { payersOf } from '../../records/charges/payers.ts';
import { clockKeys, pause, readTimer } from '../../timer/clocks.ts';
import { reloadWorkOrders, updateSingleWO } from '../loaders.ts';
import { workOrders } from '../repository.ts';
import { assigneeOf, type WorkOrder } from '../work-order.ts';
import { PHOTOS } from './photos.ts';
import type { Known, Props } from './section.ts';
import { comments } from './sections/add-comment.ts';
import { assignment } from './sections/assignment.ts';
import { codingsSection } from './sections/codings.ts';
import { detailsSection } from './sections/details.ts';
import { geolocation } from './sections/geolocation.ts';
import { hoursSection } from './sections/hours.ts';
import { laborByHand } from './sections/labor.ts';
import { materials } from './sections/materials.ts';
import { message } from './sections/message.ts';
import { nextStep } from './sections/next-step.ts';
import { customQuestions, formData } from './sections/questions.ts';
import { signature } from './sections/signature.ts';
import { summary } from './sections/summary.ts';
import { statusSection } from './sections/update-status.ts';
import { workClock } from './sections/work-clock.ts';
import './editor.css';

const HISTORY = { section: 'liHistory', list: 'historyList' };
const history = (props: Props) => historySection(HISTORY, props);

export const WORK_ORDER: RecordScreen<WorkOrder, Known> = {
  name: 'wo',
  noun: 'work order',
  kind: { ...workOrders, renew: updateSingleWO },
  async know(order) {
    const [building, timer, files] = await Promise.all([
      getChargedBuilding(order.buildingId, order.tenantId, { offersOwnMaterialMarkups: false }),
      readTimer(order),
      filesOfRecord(order),
    ]);
    // The work clock stops on hold, also if a colleague has put the order on hold.
    if (order.isHeld && timer.clock?.status === 'running') {
      void tryStore(commit(pause(timer.clock.id)));
    }
    return { building, timer, files, payers: await payersOf(building) };
  },
  knownFrom: ({ buildingId }) => [
    ...clockKeys(),
    getBuildingTag(buildingId),
    tenantsKey(buildingId),
    pendingPhotosKey(),
  ],
  title: (order) => html`${order.buildingName}<small>${sayPlace(order)}</small>`,
  setsBuilding: true,
  assignee: assigneeOf,
  sections: [
    summary,
    workClock,
    nextStep,
    hoursSection,
    comments,
    assignment,
    () => signature,
    laborByHand,
    materials,
    formData,
    customQuestions,
  ],
  sideSections: [
    detailsSection,
    message,
    statusSection,
    codingsSection,
    geolocation,
    filesSection(PHOTOS),
    () => history,
  ],
  reload: reloadWorkOrders,
};

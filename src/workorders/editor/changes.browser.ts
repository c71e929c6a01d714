import { expect, test } from 'vitest';
import { getCalls } from '../../core/queue/queue.ts';
import { getPMO } from '../../core/session/session.ts';
import { save, type Write } from '../../records/save.ts';
import { startClient } from '../../testing/client.ts';
import { WORK_ORDERS } from '../saving.ts';
import { decodeWorkOrder, type WorkOrder } from '../work-order.ts';
import {
  acknowledge,
  addComment,
  arrive,
  putOnHold,
  resolveHold,
  saveDetails,
  setFlag,
  takePosition,
} from './changes.ts';

const order = decodeWorkOrder({ serviceRequestId: 17, buildingId: 40, status: 'Open' });
const internal = { comment: 'Valve shut', isInternal: true };

/** The server takes each of these words literally. */
test.each<[string, () => Write<WorkOrder>]>([
  ['fsbmt=acknowledgeTask&md=e', () => acknowledge(getPMO())],
  ['md=e&fsbmt=submitArrival', arrive],
  [
    'fsbmt=submitComment&comment=Valve%20shut&qorsrstatus=Open&commentPMO=true',
    () => addComment(internal, order),
  ],
  [
    'fsbmt=submitStartHold&comment=Valve%20shut&commentPMO=true&prm_alert=true',
    () => putOnHold(internal, true),
  ],
  [
    'fsbmt=submitEndHold&comment=Valve%20shut&commentPMO=true&prm_alert=',
    () => resolveHold(internal, false),
  ],
  ['fsbmt=submitEndHold&comment=&commentPMO=false', resolveHold],
  [
    'fsbmt=submitChangeStatus&md=e&flag=2&prm_alert=',
    () => setFlag({ id: '2', name: 'Follow Up' }, false),
  ],
  [
    'fsbmt=submitAddImplGeolocation&implLatitude=45.5&implLongetude=-122.6',
    () => takePosition({ latitude: 45.5, longitude: -122.6 }),
  ],
  ['fsbmt=submitSaveDetails&prm_details=Wet', () => saveDetails('Wet')],
])('The server is told %s', async (words, change) => {
  await startClient();

  await save(WORK_ORDERS, order, change());
  const [call] = await getCalls();
  expect(call!.url).toMatch(/^https:\/\/server\.example\/zadader\/servlet\/OBMB\?/);
  expect(call!.url.split('?')[1]).toMatch(
    new RegExp(`^${words}&subTT=UpdateWO&sr=17&id_site=40&tz=\\d{13}&qorBT=OB&json=T&utoken=\\d+$`),
  );
});

import { expect, test } from 'vitest';
import { getCalls, getRefusedCalls, hasCalls } from '../../core/queue/queue.ts';
import { getPMO } from '../../core/session/session.ts';
import { newCoding } from '../../records/costs/job-cost.ts';
import { decodeTemplate } from '../../forms/templates.ts';
import { SILENTLY } from '../../records/reassign/assignment.ts';
import { save, type Write } from '../../records/save.ts';
import { startClient, type Asked } from '../../testing/client.ts';
import { untilNoneWaits } from '../../testing/refusals.ts';
import { workOrders } from '../repository.ts';
import { decodeWorkOrder, type WorkOrder } from '../work-order.ts';
import {
  acknowledge,
  addCoding,
  addComment,
  answerQuestions,
  arrive,
  putOnHold,
  putQuestions,
  reassign,
  removeCoding,
  resolveHold,
  saveCosts,
  saveDetails,
  setFlag,
  takePosition,
} from './changes.ts';
import { registerRebaser } from '../../core/queue/sending/rebase.ts';
import { rebaser } from '../loaders.ts';
registerRebaser('wo', async () => rebaser);

const order = decodeWorkOrder({ serviceRequestId: 17, buildingId: 40, status: 'Open' });
const internal = { comment: 'Valve shut', isInternal: true };

/** The server takes each of these words literally. */
test.each<[string, () => Write<WorkOrder>]>([
  ['fsbmt=acknowledgeTask&md=e', () => acknowledge(getPMO())],
  ['md=e&fsbmt=submitArrival', arrive],
  [
    'fsbmt=submitComment&comment=Valve%20shut&commentPMO=true&qorsrstatus=Open',
    () => addComment(internal),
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
  [
    'subTT=submitCosts&fsbmt=submitCosts&md=e&jc_cost=42&jc_cost_type=3&jc_target_completion=02/28/2020&jc_job_status=1',
    () => saveCosts({ cost: '042', costType: '3', targetCompletion: '02/28/2020', jobStatus: '1' }),
  ],
  [
    'fsbmt=submitAddCoding&md=mc&newSubmit=1&jobcostCoding_amount_0=150&jobcostCoding_propertyid_0=P1&jobcostCoding_acctnum_0=6010&jobcostCoding_jobnum_0=&jobcostCoding_costcode_0=',
    () => addCoding({ ...newCoding(), amount: '150', propertyId: 'P1', accountNum: '6010' }),
  ],
  ['fsbmt=submitDeleteCodings&djcc=901', () => removeCoding({ ...newCoding(), id: '901' })],
])('The server is told %s', async (words, change) => {
  await startClient();

  await save(workOrders, order, change());
  const [call] = await getCalls();
  expect(call!.url).toMatch(/^https:\/\/server\.example\/zadader\/servlet\/OBMB\?/);
  expect(call!.url.split('?')[1]).toMatch(
    new RegExp(
      `^${words}${words.startsWith('subTT') ? '' : '&subTT=UpdateWO'}&sr=17&id_site=40&tz=\\d{13}&qorBT=OB&json=T&utoken=\\d+$`,
    ),
  );
});

test.each<[string, Write<WorkOrder>, object]>([
  ['a flag', setFlag({ id: '2', name: 'Follow Up' }, false), { flag: '2', prm_alert: 'true' }],
  ['Critical', setFlag({ id: '0', name: '' }, true), { flag: '5', prm_alert: 'true' }],
  ['a hold', putOnHold(internal, false), { comment: 'Valve shut', prm_alert: 'true' }],
  ['the end of a hold', resolveHold(internal, false), { prm_alert: 'true' }],
  ['another type', saveDetails('Wet', { id: '9', name: 'Leak' }), { prm_details: 'Flooded' }],
])('%s takes back nothing of what the office has entered since', async (_, change, told) => {
  let asked: Asked = {};
  await startClient({
    server(now) {
      if (now['fsbmt']) asked = now;
      return {
        data: [{ serviceRequestId: 17, flagSelected: 5, alert: 'true', details: 'Flooded' }],
      };
    },
  });
  await save(workOrders, { ...order, details: 'Wet' }, change);
  expect(await hasCalls()).toBe(false);
  expect(asked).toMatchObject(told);
});

function take(mustAcknowledge: boolean): Write<WorkOrder>[] {
  const assignee = { id: getPMO().lprty, name: 'Ann' };
  const toMe = { assignee, channels: SILENTLY, comment: '', isInternal: false };
  return reassign(toMe, { ...getPMO(), mustAcknowledge });
}

test.each<[string, string, () => readonly Write<WorkOrder>[]]>([
  [
    'nobody acknowledges an order that was not assigned to them',
    'submitReassignTask',
    () => take(true),
  ],
  [
    'the time of the arrival stays with the assignment',
    'submitReassignTask',
    () => [...take(false), arrive()],
  ],
  [
    'nobody holds up an order that was not assigned to them',
    'submitReassignTask',
    () => [...take(false), putOnHold(internal, false)],
  ],
  [
    'no hold ends that never began',
    'submitStartHold',
    () => [putOnHold(internal, false), resolveHold()],
  ],
  [
    'no order gets the questions of a type that it was not given',
    'submitSaveDetails',
    () => [
      saveDetails('Wet', { id: '9', name: 'Leak' }),
      putQuestions(decodeTemplate({ templateId: 3 }), '9', {}),
    ],
  ],
])('If the server refuses the first of two changes, %s', async (_, refused, writes) => {
  await startClient({ server: ({ fsbmt }) => ({ success: fsbmt !== refused }) });
  await save(workOrders, order, writes());
  await untilNoneWaits();
  const [first, second] = await getRefusedCalls();
  expect(second).toMatchObject({ dependsOnReqId: first!.reqId });
});

test('an answer corrected before the order had a number is told once, by the name it had then', async () => {
  const question = { inputType: 'singleLineResponse', value: 'First' };
  const known = { externalMapping: 'VANTRO1', questions: [{ ...question, inputId: 'a_48_1' }] };
  let asked: Asked = {};
  await startClient({
    server(now) {
      if (!now['fsbmt']) return { data: [known] };
      asked = now;
      return {};
    },
  });
  const questions = [{ ...question, inputId: 'WOF0.1WOF' }];
  const made = decodeWorkOrder({ serviceRequestId: 'VANTRO1', buildingId: 40, questions });
  await save(workOrders, made, answerQuestions(made, { 'WOF0.1WOF': ['Second'] }));
  expect(await hasCalls()).toBe(false);
  expect(asked['answerJSON']).toContain('Second');
  expect(asked).not.toHaveProperty('a_48_1');
});

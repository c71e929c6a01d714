import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { getBuildingTag } from '../../../buildings/buildings.ts';
import { chargesKey } from '../../../buildings/charges.ts';
import { getPMO } from '../../../core/session/session.ts';
import { commit, setKV } from '../../../core/store/store.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { unsavedUnder } from '../../../kit/drafts.ts';
import { currentPage, pagesBelow, registerPages, resetTo, transition } from '../../../kit/pages.ts';
import { queuedParameters } from '../../../testing/change.ts';
import { startClient } from '../../../testing/client.ts';
import { enter, find, press } from '../../../testing/screen.ts';
import { myTasks } from '../../../records/my-tasks.ts';
import { registerWorkOrders } from '../../register.ts';
import { myWorkOrders, unassignedWorkOrders, workOrders } from '../../repository.ts';

const ME = 7501;
const ORDER = {
  serviceRequestId: 17,
  fcode: 1,
  categoryIssue: 'Leak',
  buildingId: 40,
  buildingName: 'Harbor Square',
  status: 'New',
  details: 'Water below the sink',
  dateCreated: '2024-03-04 08:00:00',
};
const PEOPLE = [
  { id: 0, name: '-- Unassigned --' },
  { id: ME, name: 'Marcus Hale', canEmail: true },
  { id: 7600, name: 'Ines Soto', canEmail: true },
  { id: 7601, name: 'Otto Reed', canEmail: false },
];

registerPages({ pageMenu: async () => ({ markup: '<h1>Menu</h1>' }) });
registerWorkOrders();

beforeEach(() => resetTo('pageMenu'));

/** Opens the work order on a phone without a network, where it is in the list of its assignee. */
async function open(
  session: object,
  { assignToSelected = 0, assignees = PEOPLE as object[], hasAcknowledged = false } = {},
  answer = () => 1,
) {
  const rules = { partyId: ME, name: 'Marcus Hale', isShowAcknowledge: true, showWO: true };
  const { said } = await startClient({ session: { ...rules, ...session }, press: answer });
  onTestFinished(async () => {
    await resetTo('pageMenu');
  });
  const order = { ...ORDER, assignToSelected, hasAcknowledged };
  const [here, there] = assignToSelected
    ? [myWorkOrders, unassignedWorkOrders]
    : [unassignedWorkOrders, myWorkOrders];
  await commit([
    [getBuildingTag('40'), JSON.stringify({ data: [{ buildingId: 40, assignees }] })],
    [workOrders.key('17'), JSON.stringify({ data: [order] })],
    [here.key, JSON.stringify({ data: [order] })],
    [there.key, JSON.stringify({ data: [] })],
  ]);
  await setKV(`myTasks${getPMO().id}`, JSON.stringify({ data: [] }));
  await transition('pageWOEdit', { id: '17' });
  await vi.waitFor(() => expect(find('liMainInfoTop')).not.toBeNull());
  return said;
}

async function lists() {
  const [mine, unassigned] = await Promise.all([myWorkOrders.ids(), unassignedWorkOrders.ids()]);
  return { mine, unassigned, tasks: (await myTasks.read())!.length };
}

test('who gives a work order to another chooses them, and it is off every list of the user’s', async () => {
  await open({ canAssign: true }, { assignToSelected: ME });
  expect(find('liAssign')!.innerText).toContain('Assign Task');
  expect([find('ddAssignTo')!.value, find('chkNotifyEmail')!.checked]).toEqual(['1', true]);
  find('chkNotifySMS')!.click();
  enter('ddAssignTo', '3');
  expect(['chkNotifyEmail', 'chkNotifySMS'].map((id) => find(id)!.checked)).toEqual([false, false]);
  find('chkNotifyFax')!.click();
  enter('txtAssignComment', 'Please today');
  await press('btnAssign');
  await vi.waitFor(() => expect(currentPage()).toBe('pageMenu'));
  expect(await lists()).toEqual({ mine: [], unassigned: [], tasks: 0 });
  expect(await workOrders.read('17')).toMatchObject({ assignedTo: 'Otto Reed' });
  const [call, ...others] = await queuedParameters();
  expect(call).toMatchObject({
    fsbmt: 'submitReassignTask',
    prm_assign_to: '7601',
    comment: 'Please today',
    commentPMO: false,
    prm_include_orig: true,
    fax: true,
  });
  expect(call).not.toHaveProperty('email');
  expect(others).toEqual([]);
});

test('a work order can be given back to nobody, whose id the server may leave out', async () => {
  const assignees = PEOPLE.map((one) => ({ ...one, id: one.id || undefined }));
  await open({ canAssign: true }, { assignToSelected: ME, assignees });
  enter('ddAssignTo', '0');
  await press('btnAssign');
  await vi.waitFor(() => expect(currentPage()).toBe('pageMenu'));
  expect(await queuedParameters()).toMatchObject([{ prm_assign_to: '0' }]);
  expect(await workOrders.read('17')).toMatchObject({ assignToSelected: '0' });
});

test('who has typed hours and not saved them is asked before somebody else gets the work order, and gives them up for good', async () => {
  let button = 1;
  const mine = { assignToSelected: ME, hasAcknowledged: true };
  const said = await open({ canAssign: true }, mine, () => button);
  enter('txtHours', '2');
  enter('ddAssignTo', '3');
  await press('btnAssign');
  expect(said).toEqual([STRINGS.PREV_DATA_LOST]);
  expect(await queuedParameters()).toEqual([]);
  button = 2;
  find('btnAssign')!.click();
  await vi.waitFor(() => expect(currentPage()).toBe('pageMenu'));
  // They must not be billed once the order returns.
  expect(await unsavedUnder('wo_17')).toEqual([]);
});

test('who tries other choices and returns to what was proposed has entered nothing that a closing would ask about', async () => {
  await open({ canAssign: true, showFlags: true }, { assignToSelected: ME, hasAcknowledged: true });
  const named = (id: number) => [{ id, name: `Row ${id}`, defaultMarkup: 0 }];
  const building = {
    buildingId: 40,
    assignees: PEOPLE,
    flags: named(1),
    laborRates: [...named(31), ...named(32)],
    defaultLaborRate: 32,
    laborMarkups: named(41),
    materials: named(51),
  };
  await commit([
    [chargesKey('40'), JSON.stringify({ data: [{ materialMarkups: named(61) }] })],
    [getBuildingTag('40'), JSON.stringify({ data: [building] })],
  ]);
  await vi.waitFor(() => expect(find('ddMaterialMarkup')).not.toBeNull());
  for (const { id, value } of document.querySelectorAll<HTMLSelectElement>('.page select')) {
    enter(id, value === '0' ? '1' : '0');
    expect(await unsavedUnder('wo_17'), id).toHaveLength(1);
    enter(id, value);
  }
  for (const tick of document.querySelectorAll<HTMLElement>('.page [type=checkbox]')) {
    tick.click();
    tick.click();
  }
  expect(await unsavedUnder('wo_17')).toEqual([]);
});

test('who goes elsewhere while they give a work order away stays there, and Back leads past it', async () => {
  await open({ canAssign: true }, { assignToSelected: ME });
  enter('ddAssignTo', '3');
  find('btnAssign')!.click();
  await transition('pageWorkOrders');
  await vi.waitFor(() => expect(pagesBelow()).toEqual(['pageMenu']));
  expect(currentPage()).toBe('pageWorkOrders');
  expect(await queuedParameters()).toMatchObject([{ prm_assign_to: '7601' }]);
});

test.each([
  ['who may choose', { canAssign: true }, 'btnAssign', false],
  ['who may not', {}, 'btnAssignToMe', false],
  ['who helps out where somebody else has acknowledged it', {}, 'btnAssignToMe', true],
])(
  '%s takes a work order, acknowledges it with that, and has it on their lists',
  async (...all) => {
    const [, session, button, hasAcknowledged] = all;
    await open(session, { hasAcknowledged });
    await press(button);
    await vi.waitFor(async () =>
      expect(await lists()).toEqual({ mine: ['17'], unassigned: [], tasks: 1 }),
    );
    expect(await queuedParameters()).toMatchObject([
      { fsbmt: 'submitReassignTask', prm_assign_to: String(ME) },
      { fsbmt: 'acknowledgeTask' },
    ]);
    const { history, ...order } = (await workOrders.read('17'))!;
    expect(order.hasAcknowledged).toBe(true);
    expect(history.map(({ details }) => details)).toEqual([
      'Acknowledged pending',
      'Task reassigned to Marcus Hale pending',
    ]);
  },
);

test.each([
  ['Assign To Me', {}],
  ['Reassign Task', { canAssign: true }],
])(
  'when the office gives the open work order to another, %s doesn’t come up under the thumb',
  async (button, session) => {
    await open(session, { assignToSelected: ME, hasAcknowledged: true });
    const handed = { ...ORDER, assignToSelected: 7600, assignedTo: 'Ines Soto' };
    await setKV(workOrders.key('17'), JSON.stringify({ data: [handed] }));
    const actions = find('woActions')!;
    await vi.waitFor(() => expect(actions.textContent).toContain('Ines Soto has this work order'));
    expect(actions.querySelector('button')).toBeNull();
    const section = find('liAssign')!;
    expect([section.hasAttribute('open'), section.textContent]).toEqual([
      false,
      expect.stringContaining(button),
    ]);
  },
);

test('where nobody can be chosen the screen says so', async () => {
  await open({ canAssign: true }, { assignees: [] });
  expect(find('liAssign')!.innerText).toContain('nobody to choose from');
  expect(find('btnAssign')).toBeNull();
});

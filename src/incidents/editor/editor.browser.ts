import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { getBuildingTag } from '../../buildings/buildings.ts';
import { getLastAccessedBuilding, setLastAccessedBuilding } from '../../buildings/last-building.ts';
import { getCalls, getRefusedCalls, hasCalls } from '../../core/queue/queue.ts';
import { updatePMO } from '../../core/session/session.ts';
import { getKV, setKV } from '../../core/store/store.ts';
import { decodeJSON } from '../../core/store/stored.ts';
import { list, record, text } from '../../core/text/decode.ts';
import { storeKeyOf } from '../../kit/drafts.ts';
import { currentPage, goBackOne, registerPages, resetTo, transition } from '../../kit/pages.ts';
import { save } from '../../records/save.ts';
import { startClient, type Asked } from '../../testing/client.ts';
import { untilNoneWaits } from '../../testing/refusals.ts';
import { enter, find, press } from '../../testing/screen.ts';
import { PERSONS } from '../entries/kinds.ts';
import { renewIncident } from '../loaders.ts';
import { registerIncidents } from '../register.ts';
import { allIncidents, incidents } from '../repository.ts';
import { saveEntry } from './changes.ts';

const INCIDENT = {
  serviceRequestId: 17,
  buildingId: 40,
  incidentType: 'Theft',
  floor: '4',
  location: 'Front desk',
  dateOccurred: '2016-08-15',
  dateReported: 'last week',
  reportedToPolice: 'true',
  insuranceCarrierNotified: true,
  status: 2,
  statuses: [{ id: '2', name: 'Under Review' }],
  label: '9',
  labels: [{ id: 1, name: 'Claim' }],
  questions: [{ inputId: 'q1', inputType: 'singleLineResponse', text: 'Who?', value: 'Bob' }],
  emergencyServices: { emrgPolice: 'Unit 3', emrgTime: 'at noon' },
  persons: [{ person_id: 5, FV_P_NAME: 'Ann', FV_P_TYPE: '1' }],
  history: [],
  documents: [],
};

registerPages({ pageMenu: async () => ({ markup: '<h1>Menu</h1>' }) });
registerIncidents();

let said: readonly string[];
let received: Asked[];
/** The server's reply to a change. */
let reply: object;
/** The server's copy of the incident; null if it can't be read there, as after each change. */
let sent: object | null;
/** Runs while the user is asked to confirm. */
let meanwhile: () => Promise<unknown>;

const keep = (changes: object) =>
  setKV(incidents.key('17'), JSON.stringify({ data: [{ ...INCIDENT, ...changes }] }));

beforeEach(async () => {
  received = [];
  reply = {};
  sent = null;
  meanwhile = async () => undefined;
  await resetTo('pageMenu');
  ({ said } = await startClient({
    session: { showIncidents: true, canEditIncidentNarrative: 'true' },
    press: async () => {
      await meanwhile();
      return 2;
    },
    server(asked) {
      if (asked['sr'] === '17' && asked['subTT'] === 'IncidentList')
        return sent ? { data: [sent] } : 500;
      if (asked['subTT'] !== 'UpdateInc') return asked['sr'] === '1' ? {} : 500;
      received.push(asked);
      sent = null;
      return reply;
    },
  }));
  onTestFinished(async () => {
    await resetTo('pageMenu');
  });
  await setKV(allIncidents.key, JSON.stringify({ data: [INCIDENT] }));
  const building = { buildingId: 40, incidentTypes: [{ id: 22, name: 'Theft' }] };
  await setKV(getBuildingTag('40'), JSON.stringify({ data: [building] }));
});

async function open(
  changes: object = {},
  atServer: typeof sent = { ...INCIDENT, ...changes },
): Promise<void> {
  sent = atServer;
  await keep(changes);
  await transition('pageIncEdit', { id: '17' });
  await vi.waitFor(() => expect(find('txtNarrativeInc')).not.toBeNull());
}

test('floors and buildings are called what the organization calls them', async () => {
  await updatePMO({ referToFloorAs: 'Level', referToBuildingAs: 'Site' });
  await open({ buildingName: 'Harborview' });
  expect(find('txtFloorInc')!.closest('.field')!.textContent).toContain('LEVEL');
  expect(find('incTop')!.textContent).toContain('Site');
});

test('the details go out as they stand, and what is typed in other sections stays', async () => {
  await open();
  enter('txtPoliceEmInc', 'Unit 7');
  enter('txtFloorInc', ' ');
  await press('btnSaveInc');
  expect(said).toEqual(['Please enter a floor']);
  enter('txtFloorInc', ' 5 ');
  enter('q1', 'Bill');
  find('chkReportedInc')!.click();
  await press('btnSaveInc');
  await vi.waitFor(() => expect(received).toHaveLength(1));
  expect(received[0]).toMatchObject({
    fsbmt: 'doSaveIncident',
    sr: '17',
    id_site: '40',
    id_issue: '22',
    qormlf: '5',
    qormlt: 'Front desk',
    // A date without a time is sent as midnight, and an invalid one as it is.
    FV_DATE_OCCURRED: '08/15/2016 12:00 AM',
    FV_DATE_REPORTED: 'last week',
    FV_INSURANCE_CARRIER: 'true',
    qorsrstatus: '2',
    srlbl: '9',
    q1: 'Bill',
  });
  // A box that isn't ticked isn't sent.
  expect(received[0]).not.toHaveProperty('FV_POLICE');
  expect(received[0]).not.toHaveProperty('prm_alert');
  expect(await incidents.read('17')).toMatchObject({
    floor: '5',
    reportedToPolice: false,
    questions: [{ value: 'Bill' }],
  });

  sent = INCIDENT;
  expect(find('txtPoliceEmInc')!.value).toBe('Unit 7');
  enter('txtArrivalEmInc', '2016-08-15T13:05');
  await press('btnSaveEmergencyInc');
  await vi.waitFor(() => expect(received).toHaveLength(2));
  expect(received[1]).toMatchObject({
    fsbmt: 'updateEmergencyServices',
    FV_EMGSVC_POLICE: 'Unit 7',
    FV_EMGSVC_TIME: 'at noon',
    FV_EMGSVC_ARRIVAL: '08/15/2016 01:05 PM',
  });
});

test('what the server leaves out, since it is empty, can be filled in, and takes nothing from colleagues', async () => {
  const flags = { isShowEmergency: true, isShowPersons: 'true' };
  const building = { buildingId: 40, incidentTypes: [{ id: 22, name: 'Theft', ...flags }] };
  await setKV(getBuildingTag('40'), JSON.stringify({ data: [building] }));
  await open({ persons: undefined, emergencyServices: undefined });
  expect(find('btnAddNewPersonInc')).not.toBeNull();
  expect(find('btnAddNewAutoInc')).toBeNull();
  sent = { ...INCIDENT, emergencyServices: { emrgFire: 'Engine 4' } };
  enter('txtPoliceEmInc', 'Unit 7');
  await press('btnSaveEmergencyInc');
  await vi.waitFor(() => expect(received).toHaveLength(1));
  expect(received[0]).toMatchObject({ FV_EMGSVC_POLICE: 'Unit 7', FV_EMGSVC_FIRE: 'Engine 4' });
});

test('other screens stay with their building while an incident elsewhere is worked on', async () => {
  await setLastAccessedBuilding('41');
  await open();
  await press('btnSaveEmergencyInc');
  await vi.waitFor(() => expect(received).toHaveLength(1));
  expect(await getLastAccessedBuilding()).toBe('41');
});

test('what was typed and taken back hides nothing that the office enters', async () => {
  await open();
  for (const floor of ['5', '4']) enter('txtFloorInc', floor);
  enter('txtLocationInc', 'Lobby');
  sent = { ...INCIDENT, floor: '6', location: 'Roof' };
  await renewIncident('17');
  await vi.waitFor(() => expect(find('txtFloorInc')!.value).toBe('6'));
  expect(find('txtLocationInc')!.value).toBe('Lobby');
});

test('what was added to the narrative stays readable when the server refuses it', async () => {
  reply = { success: false };
  await open();
  enter('txtNarrativeInc', 'Repair pending');
  await press('btnSaveInc');
  const lines = () =>
    Array.from(document.querySelectorAll('#historyListInc .row-title'), (line) =>
      line.textContent.trim(),
    );
  await vi.waitFor(() =>
    expect(lines()).toEqual(['Save changes pending', 'Narrative added: Repair pending']),
  );
  await hasCalls();
  const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000);
  onTestFinished(() => later.mockRestore());
  await vi.waitFor(async () => {
    await hasCalls();
    expect(lines()).toEqual(['Save changes refused', 'Narrative added: Repair pending']);
  });
});

test('what is typed about a person who was added here stays with them when they get their number', async () => {
  // The server writes the day in another way.
  const ann = { ...INCIDENT.persons[0], FV_P_DOB: '1990-08-15 00:00:00.0' };
  const bob = { person_id: 6, FV_P_NAME: 'Bob' };
  const edit = async (name: string) => {
    document
      .querySelector(`#tblIncPerson svg[aria-label="Edit ${name}"]`)!
      .closest('button')!
      .click();
    await vi.waitFor(() => expect(find('txtPersonCity')).not.toBeNull());
  };
  await open({ persons: [{ ...ann, person_id: 'VANTROIDENTPID1', FV_P_DOB: '08/15/1990' }] });
  await edit('Ann');
  enter('txtPersonCity', ' Salem ');
  await goBackOne();

  sent = { ...INCIDENT, persons: [bob, ann] };
  await renewIncident('17');
  await vi.waitFor(() => expect(document.querySelectorAll('#tblIncPerson li')).toHaveLength(2));
  await edit('Ann');
  expect(find('txtPersonCity')!.value).toBe(' Salem ');
  sent = { ...INCIDENT, persons: [ann, bob] };
  await renewIncident('17');
  await press('btnSavePersonInc');
  await vi.waitFor(() => expect(currentPage()).toBe('pageIncEdit'));
  await vi.waitFor(() => expect(received).toHaveLength(1));
  expect(received[0]).toMatchObject({ person_id: '5', FV_P_NAME: 'Ann', FV_P_CITY: 'Salem' });
  expect(received[0]).not.toHaveProperty('extMappings');
});

test.each([
  ['Edit', { fsbmt: 'updatePersons', FV_P_CITY: 'Salem' }],
  ['Delete', { fsbmt: 'deletePersons' }],
])('%s goes by the placeholder of a person whose number nobody can tell', async (what, told) => {
  const [ann] = INCIDENT.persons;
  const added = { ...ann, person_id: 'VANTROIDENTPID1' };
  meanwhile = async () => {
    // A colleague has added one of the same name.
    sent = { ...INCIDENT, persons: [ann, { ...ann, person_id: 6 }] };
    await renewIncident('17');
  };
  await open({ persons: [added] });
  document.querySelector(`#tblIncPerson svg[aria-label^="${what}"]`)!.closest('button')!.click();
  if (what === 'Edit') {
    await vi.waitFor(() => expect(find('txtPersonCity')).not.toBeNull());
    enter('txtPersonCity', 'Salem');
    await meanwhile();
    await press('btnSavePersonInc');
  }
  await vi.waitFor(() => expect(received).toHaveLength(1));
  expect(received[0]).toMatchObject(told);
  expect(received[0]!['extMappingJSON']).toContain(added.person_id);
  expect(received[0]).not.toHaveProperty('extMappings');
});

test('nothing is left to decide about a refused person whom their author deletes', async () => {
  reply = { success: false };
  await open({ persons: [] });
  const person = { person_id: 'VANTROIDENTPID1', FV_P_NAME: 'Bob', FV_P_TYPE: '1' };
  await save(incidents, (await incidents.read('17'))!, saveEntry(PERSONS, person, true));
  await untilNoneWaits();
  expect(await getRefusedCalls()).toHaveLength(1);
  document.querySelector('#tblIncPerson svg[aria-label="Delete Bob"]')!.closest('button')!.click();
  await vi.waitFor(async () => {
    expect([await getRefusedCalls(), await getCalls()]).toEqual([[], []]);
    expect((await incidents.read('17'))!.persons).toEqual([]);
  });
});

test('a person whom another window has added is not added once more', async () => {
  const key = storeKeyOf('inc_17_persons_');
  const kept = async () => record(decodeJSON(await getKV(key)));
  async function type(name: string): Promise<void> {
    find('btnAddNewPersonInc')!.click();
    await vi.waitFor(() => expect(find('txtPersonName')?.value).toBe(''));
    enter('txtPersonName', name);
    await vi.waitFor(async () => expect(await kept()).toMatchObject({ FV_P_NAME: [name] }));
  }
  async function addElsewhere(): Promise<void> {
    const [id] = list((await kept())['placeholder'], text);
    const person = { person_id: id!, FV_P_NAME: 'Ann', FV_P_TYPE: '1' };
    await save(incidents, (await incidents.read('17'))!, saveEntry(PERSONS, person, true));
  }
  await open({ persons: [] });
  await type('Ann');
  await addElsewhere();
  await goBackOne();
  // The draft of Ann, whom another window has added, isn't used for the next person.
  await type('Bob');
  await addElsewhere();
  await press('btnSavePersonInc');
  await vi.waitFor(() => expect(received).toHaveLength(3));
  expect(received.map(({ extMappings }) => extMappings)).toEqual(['1', '1', undefined]);
  expect((await incidents.read('17'))!.persons).toMatchObject([
    { FV_P_NAME: 'Ann' },
    { FV_P_NAME: 'Bob' },
  ]);
});

test('the form of a person whom another window has just added is left: the next one would take their place', async () => {
  await open({ persons: [] });
  find('btnAddNewPersonInc')!.click();
  await vi.waitFor(() => expect(find('txtPersonName')).not.toBeNull());
  enter('txtPersonName', 'Ann');
  const key = storeKeyOf('inc_17_persons_');
  await vi.waitFor(async () => expect(await getKV(key)).toContain('Ann'));
  const { placeholder } = record(decodeJSON(await getKV(key)));
  const person = { person_id: list(placeholder, text)[0]!, FV_P_NAME: 'Ann' };
  await save(incidents, (await incidents.read('17'))!, saveEntry(PERSONS, person, true));
  new BroadcastChannel('store').postMessage([incidents.key('17')]);
  await vi.waitFor(() => expect(currentPage()).toBe('pageIncEdit'));
  expect(await getKV(key)).toBe('');
});

test('who has changed a person whom the office has deleted is told, and keeps what they typed', async () => {
  // The server sends no copy: that would bring the person back.
  await open({}, null);
  document.querySelector<HTMLElement>('#tblIncPerson button:last-child')!.click();
  await vi.waitFor(() => expect(find('txtPersonCity')).not.toBeNull());
  enter('txtPersonCity', 'Salem');
  await keep({ persons: [] });
  await press('btnSavePersonInc');
  expect(said).toEqual(['Somebody has deleted this person meanwhile.']);
  expect(find('txtPersonCity')!.value).toBe('Salem');
  expect(received).toEqual([]);
});

/*
 * Runs a fresh organization behind a real HTTP server for each test and checks it from two sides:
 * the replies that a client gets through `fetch`, and the records that the organization holds in
 * memory. Before a test starts, the technician logs in, and the helpers send that session's token
 * along. A typical test takes an order straight from the organization, writes to it over HTTP and
 * then looks at the reply, the order or both. The server, its address and the token are shared
 * variables, so these tests have to run one after another.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test } from 'vitest';

import { createOrganization, LARGE, type Organization } from './organization.ts';

/**
 * The members that most tests read. Where an answer has another shape, the test casts it on the
 * spot.
 */
interface Reply {
  success: boolean;
  hashcode: string;
  timestamp: number;
  data: Row[];
}

interface Row {
  serviceRequestId: number | string;
  externalMapping?: string;
  fcode: number;
  history: { details: string }[];
  documents: {
    uniqueDocumentId: string;
    isSignature: boolean;
    link: string;
    smallPhoto: string;
    thumbPhoto: string;
    datapair: string[];
  }[];
}

const TECHNICIAN = 'tech@example.com';
let organization: Organization;
let server: ReturnType<typeof createServer>;
let base: string;
let token: string;

// The steps depend on each other: port 0 lets the system choose a free port, `base` can name it
// only once the server listens, and the log-in needs `base`.
beforeEach(async () => {
  organization = createOrganization();
  server = createServer((request, response) => void organization.handle(request, response));
  await once(server.listen(0, '127.0.0.1'), 'listening');
  base = `http://127.0.0.1:${(server.address() as AddressInfo).port}/zadader/servlet/`;
  token = await logIn(TECHNICIAN);
});

afterEach(() => {
  // `fetch` keeps its connections open for later use, so they are cut here instead of being left
  // to run out.
  server.closeAllConnections();
  server.close();
});

/**
 * Answers the token without storing it, so a test can act as a second user while `token` still
 * belongs to the technician.
 */
async function logIn(login: string, password = 'demo'): Promise<string> {
  const body = new URLSearchParams({ j_username: login, j_password: password });
  const response = await fetch(`${base}login`, { method: 'POST', body });
  const reply = (await response.json()) as { success: boolean; endpoint: string; QTOK: string };
  expect(reply.success).toBe(true);
  // The reply names the endpoint for later calls, which has to be part of the address that the
  // log-in went to.
  expect(base).toContain(reply.endpoint);
  return reply.QTOK;
}

/**
 * `init` is spread last, so its headers replace the whole object, QTOK included; a caller with
 * headers of its own has to add the token again. The default reads `token` at the time of the
 * call, so a new log-in takes effect at once.
 */
async function send(query: string, init: RequestInit = {}, QTOK = token): Promise<Response> {
  return fetch(`${base}OBMB?${query}`, { method: 'POST', headers: { QTOK }, ...init });
}

async function call(query: string, init?: RequestInit, QTOK?: string): Promise<Reply> {
  return (await (await send(query, init, QTOK)).json()) as Reply;
}

/**
 * The organization's own object, not a copy: tests keep it and see later writes in it.
 */
function firstOwn() {
  const [order] = organization.workOrdersOf(TECHNICIAN);
  return order!;
}

function form(fields: Record<string, string | File>): FormData {
  const data = new FormData();
  for (const [name, value] of Object.entries(fields)) data.append(name, value);
  return data;
}

const FORM_BODY = { 'Content-Type': 'application/x-www-form-urlencoded' };
const text = 'Café + 10% for 5 €';
/**
 * The same text as above in the client's mixed notation: é as the single byte %E9, a real plus as
 * %2B, blanks as both %20 and +, and € as %u20AC. `decodeURIComponent` would throw on it.
 */
const encoded = 'Caf%E9%20%2B+10%25+for%205+%u20AC';

// Sends one comment in three ways and expects the same text in the history. The multipart form
// carries it as it is, the other two encoded.
test.each([
  ['query', (write: string) => send(`${write}&comment=${encoded}`)],
  [
    'form body',
    (write: string) =>
      send('', { body: `${write}&comment=${encoded}`, headers: { ...FORM_BODY, QTOK: token } }),
  ],
  ['multipart form', (write: string) => send(write, { body: form({ comment: text }) })],
])('reads parameters from the %s', async (_, sendIt) => {
  const order = firstOwn();
  const response = await sendIt(`subTT=UpdateWO&fsbmt=submitComment&sr=${order.id}`);
  expect(await response.json()).toMatchObject({ success: true });
  expect(order.history[0]?.details).toBe(`Comment "${text}"`);
});

// Tries a token that was never given out, then one whose session has ended. Neither may leave a
// line in the history.
test('changes nothing without a live session', async () => {
  const order = firstOwn();
  const write = `subTT=UpdateWO&fsbmt=submitArrival&utoken=5&sr=${order.id}`;
  const lines = order.history.length;
  expect((await call(write, undefined, 'unknown')).success).toBe(false);
  organization.endSessions(TECHNICIAN);
  expect((await call(write)).success).toBe(false);
  expect(order.history).toHaveLength(lines);

  // Refused is not taken: the same write counts once its user is back.
  token = await logIn(TECHNICIAN);
  expect((await call(write)).success).toBe(true);
  expect(order.history).toHaveLength(lines + 1);

  // A log-out ends the session on the server, so the token that just worked is refused by the next
  // call.
  expect((await call('logout=T')).success).toBe(true);
  expect((await call('subTT=WOList')).success).toBe(false);
});

test('applies a write once, however often it comes, and tells whose it was', async () => {
  const order = firstOwn();
  const lines = order.history.length;
  // `utoken` marks the write. The same one coming again from the same user is a repeat.
  const write = `subTT=UpdateWO&fsbmt=submitComment&comment=Hello&utoken=77&sr=${order.id}`;
  const first = await call(write);
  // Other timing parameters don't make it a new write: the reply equals the first and the history
  // doesn't grow.
  expect(await call(`${write}&ftime=30&QueueTime=2`)).toEqual(first);
  expect(order.history).toHaveLength(lines + 1);
  // The mark counts per user, so 77 from the manager is a write of its own and adds the second
  // line.
  await call(write, undefined, await logIn('manager@example.com'));
  expect(order.history).toHaveLength(lines + 2);

  // The journal keeps the repeat as well, with its own outcome, although it changed nothing.
  const writes = organization.journal.filter(({ name }) => name === 'UpdateWO');
  expect(writes.map(({ user, fsbmt, outcome }) => [user, fsbmt, outcome])).toEqual([
    [TECHNICIAN, 'submitComment', 'applied'],
    [TECHNICIAN, 'submitComment', 'repeated'],
    ['manager@example.com', 'submitComment', 'applied'],
  ]);
});

// Each row has an action, its further parameters and what the record must show afterwards.
// 1700000000000 is 14 November 2023, 22:13 UTC; the expected text stops at '2023-11-1' so that the
// 15th, in zones further east, fits too. A comment may carry the status 'Open/On-Hold', while
// 'Scheduled' leaves the order 'New'.
test.each([
  ['acknowledgeTask', '', { status: 'Open', hasAcknowledged: true }],
  [
    'submitArrival',
    '&tz=1700000000000',
    { hasArrived: true, arrived: expect.stringContaining('2023-11-1') },
  ],
  ['submitChangeStatus', '&flag=2&prm_alert=true', { flagSelected: 2, alert: true }],
  [
    'submitStartHold',
    '&comment=Wait&prm_alert=',
    { status: 'Open/On-Hold', isHeld: true, alert: false },
  ],
  ['submitEndHold', '&comment=', { status: 'Open', isHeld: false }],
  ['submitComment', '&comment=Hi&qorsrstatus=Open/On-Hold', { status: 'Open/On-Hold' }],
  ['submitComment', '&comment=Hi&qorsrstatus=Scheduled', { status: 'New' }],
  ['submitSaveDetails', '&prm_details=Two&id_issue=202', { details: 'Two', categoryIssueId: 202 }],
  ['submitReassignTask', '&prm_assign_to=7502', { assignedTo: 'Diane Whitaker' }],
  [
    'submitAddLabor',
    '&lhrs=1.5&isTimeTracking=true&timeTrackingOrigHrs=1.33',
    { timeTrackingRecordedHours: 1.5, timeTrackingOrigHours: 1.33 },
  ],
  ['closeTask', '&qorsrstatus=Closed&workSummary=Done', { status: 'Closed', workSummary: 'Done' }],
])('changes the record by %s %s', async (action, parameters, expected) => {
  // Even numbers have plain flags.
  const order = organization
    .workOrdersOf(TECHNICIAN)
    .find(({ id, status }) => id % 2 === 0 && status === 'New')!;
  // Counted before the write, because the order's history grows in place.
  const lines = order.history.length;
  await call(`subTT=UpdateWO&fsbmt=${action}&sr=${order.id}${parameters}`);
  const [record] = (await call(`subTT=WOList&sr=${order.id}`)).data;
  expect(record).toMatchObject(expected);
  // Every action in the table leaves exactly one line of history.
  expect(record?.history).toHaveLength(lines + 1);
});

// 'Completed' is not final: the order still accepts `closeTask` afterwards.
test('closes an order that was completed before', async () => {
  const order = firstOwn();
  const finish = (parameters: string) => call(`subTT=UpdateWO&sr=${order.id}&${parameters}`);
  await finish('fsbmt=submitCommentandComplete&qorsrstatus=Completed');
  expect(order.status).toBe('Completed');
  await finish('fsbmt=closeTask&qorsrstatus=Closed');
  expect(order.status).toBe('Closed');
});

// A client can tell from the codes what to load again: `fcode` belongs to one record, `hashcode`
// to the whole list.
test('moves the codes of a changed record and of its list, and of nothing else', async () => {
  const order = firstOwn();
  const read = () => call('subTT=WOList&ids_only=1');
  const codes = ({ data }: Reply) =>
    new Map(data.map(({ serviceRequestId, fcode }) => [Number(serviceRequestId), fcode]));
  let before = await read();
  // Two reads with nothing in between agree, so a different code further down can come only from
  // the change.
  expect((await read()).hashcode).toBe(before.hashcode);

  // One change arrives as a call, the other is made directly in the organization, as if by
  // somebody else. Both have to move the codes.
  const changes = [
    async () => call(`subTT=UpdateWO&fsbmt=acknowledgeTask&sr=${order.id}`),
    async () =>
      organization.changeWorkOrder(order.id, (one) => (one.details = 'Somebody else wrote this.')),
  ];
  // One at a time, since each round compares with the list that the round before has read.
  for (const change of changes) {
    await change();
    const after = await read();
    expect(after.hashcode).not.toBe(before.hashcode);
    // Keeps the records whose code differs from the earlier read; the changed order has to be the
    // only one.
    const moved = [...codes(after)].filter(([id, fcode]) => codes(before).get(id) !== fcode);
    expect(moved.map(([id]) => id)).toEqual([order.id]);
    before = after;
  }
});

test('counts what changed since a list was read', async () => {
  const list = await call('subTT=WOList&ids_only=1');
  const ids = list.data.map(({ serviceRequestId }) => serviceRequestId).join();
  const poll = async () => {
    // The last id is a placeholder that no order has. It must neither break the poll nor count as
    // a change.
    const init = { body: `wo_ids=${ids},VANTROIDENTWOID0.1x0.2x0.3VANTROIDENTWOID` };
    const reply = await call(`subTT=GetUpdates&wo_ts=${list.timestamp}`, init);
    // Here `data` is an object and not a list of rows, hence the cast by way of `unknown`.
    return (reply.data as unknown as { WorkOrders: { list: unknown[] } }).WorkOrders.list.length;
  };
  expect(await poll()).toBe(0);
  const [first, second, third] = organization.workOrdersOf(TECHNICIAN);
  // Three kinds of change: an edit, a move to another user and a removal. The last two orders are
  // gone from the technician's list, yet the poll has to report them, because their ids were sent.
  organization.changeWorkOrder(first!.id, (order) => (order.critical = true));
  organization.assignWorkOrder(second!.id, 'manager@example.com');
  organization.removeWorkOrder(third!.id);
  expect(await poll()).toBe(3);
});

// A client can name an order by a placeholder of its own before it knows the number. This follows
// such a name through creating, writing and reading.
test('makes one record of a placeholder and knows it by both names', async () => {
  const placeholder = 'VANTROIDENTWOID0.12x0.34x0.56VANTROIDENTWOID';
  const [building] = organization.buildings.values();
  const create =
    `subTT=NewWO&fsbmt=submitNew&id_site=${building!.id}&id_issue=201&prm_details=Leak` +
    `&prm_assign_to=7501&extMappings=1&sr_externalMapping=${placeholder}`;
  const [made] = (await call(`${create}&utoken=1`)).data;
  expect(made?.externalMapping).toBe(placeholder);
  // The new `utoken` makes this a write of its own, not a repeat, so it is the placeholder that
  // leads back to the first record.
  expect((await call(`${create}&utoken=2`)).data).toEqual([made]);

  // Stands in for the parameter `sr`: the calls below have no number, and the server finds the
  // order by this mapping.
  const mapping = JSON.stringify([
    { name: 'sr', objectType: 'SERVICE_REQUEST', externalMapping: placeholder },
  ]);
  // `escape` writes %XX and %uXXXX, the notation that the server decodes.
  const named = `extMappingJSON=${escape(mapping)}`;
  await call(`subTT=UpdateWO&fsbmt=acknowledgeTask&${named}`);
  const [record] = (await call(`subTT=WOList&${named}`)).data;
  expect(record).toMatchObject({ serviceRequestId: made?.serviceRequestId, details: 'Leak' });
  expect(record?.history[0]?.details).toBe('Acknowledged');
  expect(organization.workOrdersOf(TECHNICIAN)[0]?.externalMapping).toBe(placeholder);
});

test('lists an uploaded photo and a signature, and gives the photo back', async () => {
  const order = firstOwn();
  // Bytes that a detour through text would spoil: a zero, a line break (13, 10) and values above
  // 127.
  const bytes = new Uint8Array([255, 216, 0, 13, 10, 255]);
  const photo = new File([bytes], 'cdv_photo_1.jpg', { type: 'image/jpeg' });
  const upload = `subTT=UpdateWO&fsbmt=AddDocument&sr=${order.id}`;
  await call(`${upload}&dfiletype=upload&uniqueDocumentId=d1`, {
    body: form({ dfileupload: photo }),
  });
  // Contains + and /, which have to arrive unchanged; a plus read as in a form body would turn
  // into a blank.
  const picture = 'iVBORw0KGgo+/w==';
  await call(`${upload}&dfiletype=b64&b64name=1.png`, { body: form({ b64data: picture }) });
  // An empty signature is refused and leaves no document, so the list below has two entries and
  // not three.
  expect((await call(`${upload}&dfiletype=b64`, { body: form({ b64data: '' }) })).success).toBe(
    false,
  );

  const [record] = (await call(`subTT=WOList&sr=${order.id}`)).data;
  expect(record?.documents).toMatchObject([
    { uniqueDocumentId: 'd1', isSignature: false },
    { isSignature: true, datapair: ['image/png;base64', picture] },
  ]);
  // The client may put a mark such as '-fcode3-' before the dot of the file name, and the link
  // must still lead to the same bytes.
  const served = await fetch(new URL(record!.documents[0]!.link.replace('.', '-fcode3-.'), base));
  expect(new Uint8Array(await served.arrayBuffer())).toEqual(bytes);
});

test('keeps a note with the company that it names by its party, and tells it with the tenant', async () => {
  const [building] = organization.buildings.values();
  // A tenant has two ids. A note is written under `partyId`, while `id` is refused there, but the
  // tenant is read back by `id`.
  const { id, partyId } = building!.tenants[1]!;
  const write = 'subTT=TenantCenter&fsbmt=doAddTenantNote&histnote=Renewal';
  expect((await call(`${write}&pid=${id}`)).success).toBe(false);
  await call(`${write}&pid=${partyId}`);
  const { contactManager } = (await call(
    `subTT=GetTenantCenter&id_site=${building!.id}&tnt=${id}`,
  )) as Reply & { contactManager: { buildings: { tenants: { notes: object[] }[] }[] } };
  expect(contactManager.buildings[0]!.tenants[0]!.notes[0]).toMatchObject({
    createdBy: 'Marcus Hale',
    details: 'Renewal',
  });
});

test('gives the files of a request away, counts them and can fail to', async () => {
  // Looks for an order whose first document has a small version, as all three sizes are fetched
  // below.
  const order = [...organization.workOrders.values()].find(({ documents }) => documents[0]?.small)!;
  const [record] = (await call(`subTT=WOList&sr=${order.id}`)).data;
  const { link, smallPhoto, thumbPhoto } = record!.documents[0]!;
  const paths = [link, smallPhoto, thumbPhoto];
  const sizes: number[] = [];
  for (const path of paths) {
    const body = await (await fetch(new URL(path, base))).arrayBuffer();
    sizes.push(body.byteLength);
  }
  // The original has to be the largest and the thumbnail the smallest: sorting from large to small
  // changes nothing.
  expect(sizes).toEqual(sizes.toSorted((one, other) => other - one));
  expect(organization.givenFiles).toEqual(paths);

  // Requests for files go by the name 'file' when faults are planned. The fault holds for one
  // request, and a refused file doesn't count as given, so the number stays at three.
  organization.fail('file', { status: 404 }, 1);
  expect((await fetch(new URL(link, base))).status).toBe(404);
  expect(organization.givenFiles).toHaveLength(3);
});

// The number tells how many lines the failed call leaves: one for 'answer lost', where the work is
// done before the connection breaks, and none for the others. Rows without a third value expect
// the request itself to fail.
test.each([
  ['no connection', 0],
  ['answer lost', 1],
  ['empty', 0, { success: true, data: [] }],
  [{ status: 503 }, 0, 503],
  [{ page: '<h1>Down for maintenance</h1>' }, 0, '<h1>Down for maintenance</h1>'],
  [{ redirect: 'http://portal.example/' }, 0, 'http://portal.example/'],
] as const)('fails with %j', async (fault, applied, expected?: unknown) => {
  const order = firstOwn();
  const lines = order.history.length;
  organization.fail('submitComment', fault, 1);
  const write = `subTT=UpdateWO&fsbmt=submitComment&comment=Hi&utoken=9&sr=${order.id}`;
  // `manual` keeps `fetch` from following the redirect, so its status and location can be read.
  // The body is read within the same promise because a broken connection may show only there,
  // after the headers have arrived.
  const answer = send(write, { redirect: 'manual' }).then(async (response) => ({
    status: response.status,
    location: response.headers.get('location'),
    body: await response.text(),
  }));
  if (expected === undefined) await expect(answer).rejects.toThrow();
  else {
    const { status, location, body } = await answer;
    // An object is compared with the parsed body; a plain value may turn up as the status, the
    // location or the body.
    if (typeof expected === 'object' && expected) expect(JSON.parse(body)).toMatchObject(expected);
    else expect([status, location, body]).toContain(expected);
  }
  expect(order.history).toHaveLength(lines + applied);
  // The client's second try with the same `utoken`. Whether the first one was applied or not, the
  // history ends up one line longer.
  expect((await call(write)).success).toBe(true);
  expect(order.history).toHaveLength(lines + 1);
});

// The slow call is sent first and left waiting. The journal lists it last, so a delayed call
// doesn't hold up the others and is entered when its delay is over.
test('holds one call back while others pass', async () => {
  organization.fail('QuickSizes', { delay: 200 }, 1);
  const slow = call('subTT=QuickSizes');
  await call('subTT=WOList&sr=1');
  expect((await slow).success).toBe(true);
  expect(organization.journal.slice(-2).map(({ name }) => name)).toEqual(['WOList', 'QuickSizes']);
});

test('lets a client from another origin in', async () => {
  // These headers replace the default ones, so the preflight goes out without a token, as a
  // browser would send it.
  const headers = { Origin: 'http://localhost:5173' };
  const response = await send('', { method: 'OPTIONS', headers });
  expect(response.ok).toBe(true);
  expect(response.headers.get('Access-Control-Allow-Origin')).toBe(headers.Origin);
  expect(response.headers.get('Access-Control-Allow-Headers')).toBe(
    'X-QOR-AppId, QTOK, content-type',
  );
});

test('makes the same organization of the same seed', () => {
  // A fixed time, because the ages of the orders are counted back from `now`; two runs on the real
  // clock could differ.
  const now = Date.UTC(2024, 4, 2, 15);
  // Turns the orders into text to compare them, with bytes reduced to their length.
  const print = (seed: number) =>
    JSON.stringify([...createOrganization({ seed, now }).workOrders.values()], (_, value) =>
      value instanceof Uint8Array ? value.length : (value as unknown),
    );
  expect(print(4)).toBe(print(4));
  expect(print(4)).not.toBe(print(5));
});

test('gives the technician a day with everything in it', () => {
  const day = organization.workOrdersOf(TECHNICIAN);
  expect(day).toHaveLength(25);
  const now = Date.now();
  // The kinds overlap: a critical order can be under way as well. Each needs at least two orders.
  const kinds = {
    awaitingAcknowledgement: day.filter(({ status }) => status === 'New'),
    awaitingArrival: day.filter((one) => one.status === 'Open' && !one.arrivedAt),
    underWay: day.filter((one) => one.status === 'Open' && one.arrivedAt),
    held: day.filter(({ status }) => status === 'Open/On-Hold'),
    scheduled: day.filter(({ scheduledAt }) => scheduledAt && scheduledAt > now),
    critical: day.filter(({ critical }) => critical),
  };
  for (const [kind, orders] of Object.entries(kinds))
    expect(orders.length, kind).toBeGreaterThan(1);
  // The history runs from new to old, begins with the creation and has no entry in the future.
  for (const { createdAt, history } of day) {
    const times = history.map(({ at }) => at);
    expect(times).toEqual(times.toSorted((one, other) => other - one));
    expect(times.at(-1)).toBe(createdAt);
    expect(times[0]).toBeLessThanOrEqual(now);
  }
});

test('grows large', () => {
  // `own` comes after the spread and so overrides the value in LARGE, if it has one.
  const large = createOrganization({ ...LARGE, own: 2000 });
  const tenants = [...large.buildings.values()].flatMap((building) => building.tenants);
  const unassigned = [...large.workOrders.values()].filter(({ assignee }) => !assignee);
  expect([large.buildings.size, tenants.length, unassigned.length]).toEqual([300, 9000, 2000]);
  expect(large.workOrdersOf(TECHNICIAN)).toHaveLength(2000);
});

test('takes hours until they are submitted, and again once the approver has sent them back', async () => {
  // `submitted` is 0 to save the hours and 1 to hand them in, after which the day is closed to
  // further reports.
  const report = async (submitted: number, hours: number) => {
    const { success } = await call(
      `subTT=UpdateTimeCardData&fsbmt=addTimeCardHours&labor_date=03/04/2024&submitted=${submitted}&hours_21=${hours}&cmt_21=Leak`,
    );
    return success;
  };
  // More hours than a day has are refused.
  expect(await report(0, 25)).toBe(false);
  expect(await report(0, 7)).toBe(true);
  expect(await report(1, 8)).toBe(true);
  expect(await report(0, 9)).toBe(false);
  organization.judgeTimeCard(TECHNICIAN, 'rejected', 'Which leak?');

  const range = 'start_date=03/01/2024&end_date=03/31/2024';
  const { listTimeCards } = (await call(`subTT=GetTimeCardDataByDate&${range}`)) as Reply & {
    listTimeCards: { date: string; list: object[] }[];
  };
  // The 8 hours that were handed in remain, not the refused 9. The date goes in as 03/04/2024,
  // month first, and comes back as 2024-03-04.
  expect(listTimeCards).toMatchObject([
    {
      date: '2024-03-04',
      list: [{ hours: 8, note: 'Leak', status: 'rejected', reason: 'Which leak?' }],
    },
  ]);
  // The rejection has opened the day again, so the report refused above is now accepted.
  expect(await report(0, 9)).toBe(true);
});

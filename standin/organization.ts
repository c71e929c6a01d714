/**
 * A stand-in for the organization's server, with an organization made from a seed. It answers every call
 * under `/zadader/servlet/`. Tests can look at its data, change them like the office, and cause faults.
 */
import { randomUUID } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';

import { findFile } from './calls/documents.ts';
import { loginReply } from './calls/login.ts';
import { ownInspections } from './calls/inspections/inspections.ts';
import { messagesOf } from './calls/messages.ts';
import { ownPMTasks } from './calls/pmtasks/pm-tasks.ts';
import { refuse } from './calls/route.ts';
import { assign } from './calls/workorders/work-order-changes.ts';
import { ownWorkOrders } from './calls/workorders/work-orders.ts';
import type { TenantMessage } from './data/tenants/broadcasting.ts';
import { createData, DEMO, nextCode, type Size, type Upgrade } from './data/data.ts';
import type { FormTemplate } from './data/form-templates.ts';
import type { Impairment } from './data/impairments.ts';
import type { Incident } from './data/incidents.ts';
import type { InspectionTemplate } from './data/inspections/inspection-templates.ts';
import type { Inspection } from './data/inspections/inspections.ts';
import type {
  Building,
  DoorLabel,
  Equipment,
  Message,
  PMTask,
  TimeCardDay,
  User,
  WorkOrder,
} from './data/records.ts';
import { attach, manyPhotos } from './data/documents.ts';
import { breakOff, Faults, answerWithFault, type Fault } from './faults.ts';
import { allowOrigins, callForFile, readCall, type Call } from './http.ts';
import { welcome } from './notify.ts';
import type { PushSender } from './push.ts';
import { ROUTES } from './routes.ts';

export { LARGE } from './data/data.ts';

export interface OrganizationOptions extends Partial<Size> {
  readonly seed?: number;
  /** The moment that the sample data are made for, in milliseconds since 1970. */
  readonly now?: number;
  /** Without one, phones get no notifications. */
  readonly push?: PushSender;
}

interface JournalEntry {
  /** The log-in name of the one whose session it came with. */
  readonly user: string | undefined;
  /** `login`, `logout`, or the call's `subTT`. */
  readonly name: string;
  readonly fsbmt: string;
  readonly parameters: URLSearchParams;
  /** A repeated write is one that was applied before; a failed call met a fault on its way. */
  readonly outcome: 'answered' | 'applied' | 'repeated' | 'refused' | 'failed';
}

/** Somebody in the office changes a record, so that it gets another change code. */
type Change<T> = (id: number, change: (record: T) => void) => void;

export interface Organization {
  handle(request: IncomingMessage, response: ServerResponse): Promise<void>;

  /** The calls received, in their order. */
  readonly journal: readonly JournalEntry[];
  /** The addresses of the files that were given away, in their order. */
  readonly givenFiles: readonly string[];
  readonly workOrders: ReadonlyMap<number, WorkOrder>;
  readonly buildings: ReadonlyMap<number, Building>;
  readonly equipment: ReadonlyMap<number, Equipment>;
  /** The codes on doors. */
  readonly doorLabels: readonly DoorLabel[];
  /** What a user finds under My Work Orders, newest first. */
  workOrdersOf(login: string): readonly WorkOrder[];
  readonly pmTasks: ReadonlyMap<number, PMTask>;
  /** What a user finds under My Tasks of preventive maintenance, the next due first. */
  pmTasksOf(login: string): readonly PMTask[];
  readonly inspections: ReadonlyMap<number, Inspection>;
  /** What a user finds under My Inspections, the next due first. */
  inspectionsOf(login: string): readonly Inspection[];
  readonly inspectionTemplates: readonly InspectionTemplate[];
  readonly impairments: ReadonlyMap<number, Impairment>;
  readonly incidents: ReadonlyMap<number, Incident>;
  messagesOf(login: string): readonly Message[];
  /** What phones have sent to tenants, the newest last. */
  readonly tenantMessages: readonly TenantMessage[];

  /**
   * Causes a fault for the calls of this name or `fsbmt`, or for those that `which` picks: a number of times,
   * or until the function that it answers is called. Requests for files have the name `file`, and their
   * address as `path`.
   */
  fail(which: string | ((call: Call) => boolean), fault: Fault, times?: number): () => void;

  readonly changeWorkOrder: Change<WorkOrder>;
  /** Gives the work order to the user, or to nobody. */
  assignWorkOrder(id: number, login?: string): void;
  removeWorkOrder(id: number): void;
  readonly changePMTask: Change<PMTask>;
  readonly changeInspection: Change<Inspection>;
  readonly changeImpairment: Change<Impairment>;
  readonly changeIncident: Change<Incident>;
  /** Somebody puts a code on a door. */
  labelDoor(label: DoorLabel): void;
  /** Somebody in the office adds so many photos. */
  addPhotos(id: number, count: number): void;
  readonly changeBuilding: Change<Building>;
  removeBuilding(id: number): void;
  readonly formTemplates: ReadonlyMap<number, FormTemplate>;
  readonly changeFormTemplate: Change<FormTemplate>;
  /** Tells of a newer client at every log-in from now on. */
  offerUpgrade(upgrade: Upgrade): void;
  /** What a user has reported, by date such as 2024-03-04. */
  timeCardOf(login: string): Map<string, TimeCardDay>;
  /** The approver decides on all days that the user has submitted. */
  judgeTimeCard(login: string, status: TimeCardDay['status'], reason?: string): void;
  /** Ends the user's sessions. From now on their calls are refused, or get this status. */
  endSessions(login: string, status?: number): void;
  /** Moves the organization to this host. The old host still answers log-ins, and says where it has moved. */
  moveTo(host: string): void;
  changePassword(login: string, password: string): void;
  /**
   * The office turns modules on and off for a user: `{ showPM: false }`. They hear of it at their next
   * log-in.
   */
  changeRights(login: string, rights: object): void;
}

export function createOrganization(options: OrganizationOptions = {}): Organization {
  const data = createData(options.seed ?? 1, { ...DEMO, ...options }, options.now ?? Date.now());
  const sessions = new Map<string, User>();
  /** The answers to the writes that were applied, by their user and `utoken`. */
  const accepted = new Map<string, object>();
  const journal: JournalEntry[] = [];
  const givenFiles: string[] = [];
  const faults = new Faults();
  /** The status for calls without a session; undefined if they get a refusal. */
  let statusWithoutSession: number | undefined;
  let home: string | undefined;

  function userNamed(login: string): User {
    const user = data.users.find((one) => one.login === login);
    if (!user) throw new Error(`Nobody logs in as ${login}`);
    return user;
  }

  function logIn({ parameters, host, protocol }: Call): object {
    const login = parameters.get('j_username')?.trim().toLowerCase();
    const user = data.users.find((one) => one.login === login);
    if (user?.password !== parameters.get('j_password')) {
      return refuse('The username or password is not correct.');
    }
    if (options.push) {
      welcome(parameters.get('j_deviceId'), options.push, messagesOf(data, user));
    }
    const token = randomUUID();
    sessions.set(token, user);
    return { ...loginReply(data, user), endpoint: home ?? host, protocol, QTOK: token };
  }

  /** The reply to a call, and what the journal says of it. */
  function answer(call: Call, user: User | undefined): [JournalEntry['outcome'], object] {
    if (call.name === 'login') return judge(logIn(call), 'answered');
    if (!user) return ['refused', refuse('Your session has ended, please log in again.')];
    if (!call.isWrite) return judge(carryOut(call, user), 'answered');

    const utoken = call.parameters.get('utoken');
    const identity = `${user.id} ${utoken}`;
    const before = accepted.get(identity);
    if (before) return ['repeated', before];
    const [outcome, reply] = judge(carryOut(call, user), 'applied');
    if (outcome === 'applied' && utoken) accepted.set(identity, reply);
    return [outcome, reply];
  }

  function carryOut({ name, token, parameters, files }: Call, user: User): object {
    if (name === 'logout') {
      sessions.delete(token);
      return {};
    }
    const route = ROUTES.get(name);
    // A phone's clock may run ahead; nothing happens in the future.
    const at = Math.min(Number(parameters.get('tz')) || Infinity, Date.now());
    return route?.({ data, user, parameters, files, at }) ?? refuse(`Unknown call: ${name}`);
  }

  async function respond(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const path = request.url ?? '';
    const file = findFile(data, path);
    const call = file ? callForFile(path) : await readCall(request);
    const fault = await faults.meet(call);
    const isMet = fault && fault !== 'answer lost';
    if (file) {
      if (isMet) return answerWithFault(response, fault);
      givenFiles.push(path);
      response.writeHead(200, { 'Content-Type': file.type }).end(file.body);
      return;
    }
    const user = sessions.get(call.token);
    if (call.name !== 'login') {
      const hasMoved = home !== undefined && home !== call.host;
      const status = hasMoved ? 404 : user ? undefined : statusWithoutSession;
      if (status) return answerWithFault(response, { status });
    }
    const [outcome, reply] = isMet ? (['failed', {}] as const) : answer(call, user);
    const { name, parameters } = call;
    const fsbmt = parameters.get('fsbmt') ?? '';
    journal.push({ user: user?.login, name, fsbmt, parameters, outcome });
    if (fault === 'answer lost') breakOff(response);
    else if (fault) answerWithFault(response, fault);
    else {
      response.setHeader('Content-Type', 'application/json; charset=utf-8');
      response.end(JSON.stringify(reply));
    }
  }

  const changing =
    <T extends { code: number }>(records: ReadonlyMap<number, T>): Change<T> =>
    (id, change) => {
      const record = existing(records, id);
      change(record);
      record.code = nextCode(data);
    };
  const changeWorkOrder = changing(data.workOrders);

  return {
    async handle(request, response) {
      allowOrigins(request, response);
      if (request.method === 'OPTIONS') response.writeHead(204).end();
      else {
        await respond(request, response).catch((error: unknown) => {
          response.writeHead(500).end(String(error));
        });
      }
    },

    journal,
    givenFiles,
    workOrders: data.workOrders,
    buildings: data.buildings,
    equipment: data.equipment,
    get doorLabels() {
      return data.doorLabels;
    },
    workOrdersOf: (login) => ownWorkOrders(data, userNamed(login)),
    pmTasks: data.pmTasks,
    pmTasksOf: (login) => ownPMTasks(data, userNamed(login)),
    inspections: data.inspections,
    inspectionTemplates: data.inspectionTemplates,
    inspectionsOf: (login) => ownInspections(data, userNamed(login)),
    impairments: data.impairments,
    incidents: data.incidents,
    messagesOf: (login) => messagesOf(data, userNamed(login)),
    tenantMessages: data.tenantMessages,

    fail(which, fault, times = Infinity) {
      const hits =
        typeof which === 'function'
          ? which
          : ({ name, parameters }: Call) => name === which || parameters.get('fsbmt') === which;
      return faults.plan(hits, fault, times);
    },

    changeWorkOrder,
    assignWorkOrder(id, login) {
      const party = login === undefined ? undefined : userNamed(login).party;
      changeWorkOrder(id, (order) => assign(order, party));
    },
    labelDoor: (label) => void (data.doorLabels = [...data.doorLabels, label]),
    removeWorkOrder: (id) => void data.workOrders.delete(id),
    changePMTask: changing(data.pmTasks),
    changeInspection: changing(data.inspections),
    changeImpairment: changing(data.impairments),
    changeIncident: changing(data.incidents),
    addPhotos(id, count) {
      changeWorkOrder(id, (order) =>
        attach(data.documents, order, manyPhotos(count), order.contact, Date.now()),
      );
    },
    changeBuilding: changing(data.buildings),
    removeBuilding: (id) => void data.buildings.delete(id),
    formTemplates: data.formTemplates,
    changeFormTemplate: changing(data.formTemplates),
    offerUpgrade: (upgrade) => void (data.upgrade = upgrade),
    timeCardOf: (login) => userNamed(login).timeCard,
    judgeTimeCard(login, status, reason = '') {
      const { timeCard } = userNamed(login);
      for (const [date, day] of timeCard) {
        if (day.status !== 'submitted') continue;
        timeCard.set(date, { ...day, status, reason, code: nextCode(data) });
      }
    },
    endSessions(login, status) {
      const user = userNamed(login);
      statusWithoutSession = status;
      for (const [token, one] of sessions) if (one === user) sessions.delete(token);
    },
    moveTo: (host) => void (home = host),
    changePassword: (login, password) => void (userNamed(login).password = password),
    changeRights: (login, rights) => void (userNamed(login).rights = rights),
  };
}

/** A reply is a success unless it says otherwise. */
function judge(reply: object, success: JournalEntry['outcome']): [JournalEntry['outcome'], object] {
  const judged = { success: true, ...reply };
  return [judged.success ? success : 'refused', judged];
}

function existing<T>(records: ReadonlyMap<number, T>, id: number): T {
  const record = records.get(id);
  if (!record) throw new Error(`There is no record ${id}`);
  return record;
}

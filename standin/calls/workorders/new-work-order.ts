/** Creating a work order: once for each placeholder, however often a phone sends it. */
import { findTenant } from '../../data/rules.ts';
import { takeAnswers } from '../answers.ts';
import { linkToAnswer } from '../inspections/inspection-changes.ts';
import { addCoding, saveCosts } from './job-costs.ts';
import { nextCode } from '../../data/data.ts';
import { ISSUE_TYPES } from '../../data/workorders/issue-types.ts';
import type { Tenant, WorkOrder } from '../../data/records.ts';
import { NO_COST } from '../../data/workorders/job-costs.ts';
import { formFor } from '../../data/workorders/work-order-forms.ts';
import { refuse, type Asked } from '../route.ts';
import { changeReply, findAssignee } from '../task-changes.ts';
import { positionIn } from './work-order-changes.ts';

/**
 * Turns a phone's call into a stored work order and answers with its id and code. A placeholder
 * that is already known leads straight to the order made earlier, so sending a call again creates
 * nothing. Otherwise the order is built in full, then gets its answers, costs and codings through
 * the same functions that later changes use, and only after that is it stored and linked.
 */
export function createWorkOrder(asked: Asked): object {
  const { data, user, parameters, at } = asked;
  const placeholder = parameters.get('sr_externalMapping') ?? '';
  const made = data.placeholders.get(placeholder);
  if (made) return changeReply(made);

  const building = data.buildings.get(Number(parameters.get('id_site')));
  const issueType = ISSUE_TYPES.find(({ id }) => id === Number(parameters.get('id_issue')));
  // Checked before an id and a code are drawn, so a refused call uses up neither.
  if (!building || !issueType) return refuse('A building and an issue type are needed.');
  const tenant = findTenant(data.buildings, Number(parameters.get('tnt')));
  // A known suite decides the floor and the suite's name; without one, the floor comes from qormlf
  // and suiteId is 0.
  const suite = building.suites.find(({ id }) => id === Number(parameters.get('srsite')));
  const order: WorkOrder = {
    id: ++data.lastId,
    ...(placeholder ? { externalMapping: placeholder } : {}),
    code: nextCode(data),
    building,
    floor: suite?.floor ?? parameters.get('qormlf') ?? '',
    suite: suite?.name ?? '',
    suiteId: suite?.id ?? 0,
    location: parameters.get('qormlt') ?? '',
    issueType,
    details: parameters.get('prm_details') ?? '',
    tenant,
    contact: findContact(tenant, parameters.get('tpr')) ?? user.party,
    assignee: findAssignee(data, parameters.get('prm_assign_to')),
    status: 'New',
    critical: false,
    flag: 0,
    createdAt: at,
    acknowledgedAt: undefined,
    arrivedAt: undefined,
    scheduledAt: undefined,
    stampedPosition: positionIn(parameters, 'expl'),
    photoPosition: positionIn(parameters, 'impl'),
    form: formFor(issueType.name),
    questions: [],
    workSummary: '',
    hours: 0,
    jobCost: NO_COST,
    history: [{ details: 'Work order created', at, by: user.party.name }],
    documents: [],
  };
  if (parameters.get('templateJSON')) takeAnswers(order, parameters);
  // Tests for presence, not content, so an empty cost still saves the other cost fields. saveCosts
  // and addCoding put a new object on the order, which leaves the shared NO_COST unchanged.
  if (parameters.has('jc_cost')) saveCosts(order, asked);
  // Stops at the first gap in the numbering: with amounts 0, 1 and 3, two codings are added.
  for (let place = 0; parameters.has(`jobcostCoding_amount_${place}`); place++) {
    addCoding(order, asked, place);
  }
  data.workOrders.set(order.id, order);
  // An order without a placeholder is not registered, as otherwise the next such call would be
  // answered with this order.
  if (placeholder) data.placeholders.set(placeholder, order);
  linkToAnswer(order, asked);
  return changeReply(order);
}

function findContact(tenant: Tenant | undefined, id: string | null) {
  // Looks only among this tenant's own contacts; without a match the caller uses the user's party.
  return tenant?.contacts.find((contact) => contact.id === Number(id));
}

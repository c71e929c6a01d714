/**
 * Where a new work order is entered, in whatever element holds it. What is entered stays on the device
 * until it is created or given up, for whoever has opened the form.
 */
import { html, render } from 'lit-html';
import { getBuilding, getPartialBuildingList } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import { agreesToLose } from '../../core/strings/alerts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { takeAnswers } from '../../forms/answer-fields.ts';
import { questionsOf } from '../../forms/custom-questions.ts';
import { propose, templateOf } from '../../forms/templates.ts';
import { questionsOf as fieldsOf } from '../../forms/work-order-form.ts';
import { bindEvent } from '../../kit/controls/binding.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { loading } from '../../kit/views/states.ts';
import { newPhotos } from '../../photos/new-photos.ts';
import { newRecord } from '../../records/new-record.ts';
import { workOrders } from '../repository.ts';
import type { WorkOrder } from '../work-order.ts';
import { faultInJobCost } from './costs.ts';
import { clearsEntered, UNTOUCHED, type Entered } from './entered.ts';
import { fieldsOfForm } from './fields.ts';
import { buildingIdOf, faultIn, formOf, type Known } from './form.ts';
import { positionSection } from './position-section.ts';
import { newOrderOf } from './new-order.ts';
import { tenantsOf } from './tenants.ts';

interface Host {
  readonly content: HTMLElement;
  /** The button that creates it. */
  readonly create: HTMLElement;
}

export async function newWorkOrderForm(
  { content, create }: Host,
  { seed, alongside }: OpenPage<'pageWOCreate'>['args'],
  created: (order: WorkOrder) => unknown,
  signal: AbortSignal,
): Promise<void> {
  render(loading(), content);
  const session = getPMO();
  const { module = '', id = '' } = seed.opener ?? {};
  const [order, buildings] = await Promise.all([
    newRecord(
      workOrders,
      {
        draftKey: `newWO_${module}_${id}`,
        marker: 'VANTROIDENTWOID',
        noun: 'work order',
        untouched: { ...UNTOUCHED, seed },
        begun: ['seed'],
        content,
        created,
      },
      signal,
    ),
    getPartialBuildingList('names'),
  ]);
  const { typed } = order;

  let known: Known = { session, buildings, building: undefined, tenants: [], template: undefined };
  let learning: Promise<void> | undefined;
  const setup = { suffix: 'WOCreate', screen: 'wo', given: typed.value.seed.documents ?? [] };
  const [photos] = await Promise.all([newPhotos(order, setup, draw), learn()]);
  const position = positionSection(() => typed.value, enter, draw, signal);
  draw();

  function draw(): void {
    const form = formOf(typed.value, known);
    const entering = { entered: typed.value, known, enter };
    render(
      html`<div class="fields">
        ${fieldsOfForm(form, entering, photos.draw())}
        <div class="sections">${position()}</div>
      </div>`,
      content,
    );
  }

  /** Reads what the choices lead to. Of several, the last counts. */
  function learn(): Promise<void> {
    const now = read().then((read) => {
      if (learning === now) known = read;
    });
    learning = now;
    return now;
  }
  async function read(): Promise<Known> {
    const buildingId = buildingIdOf(typed.value, buildings);
    const { issueType } = typed.value;
    const [building, template] = await Promise.all([
      buildingId ? getBuilding(buildingId) : undefined,
      issueType ? templateOf(issueType) : undefined,
    ]);
    return {
      ...known,
      building,
      tenants: building ? await tenantsOf(building) : [],
      template:
        template?.onStatus === 'New' && template.questions.length > 0 ? template : undefined,
    };
  }

  async function enter(fields: Partial<Entered>): Promise<void> {
    const isAsked = clearsEntered(fields, typed.value);
    if (isAsked && !(await agreesToLose(STRINGS.PREV_DATA_LOST))) return draw();
    typed.change(fields);
    if ('building' in fields || 'issueType' in fields) await learn();
    if (!signal.aborted) draw();
  }

  async function make() {
    // A question that is still being read may have to be answered.
    for (let one; one !== learning;) await (one = learning);
    const entered = typed.value;
    const form = formOf(entered, known);
    const fault = faultIn(form);
    if (fault) return fault;
    const { template, jobCost, codesOffered, typeForm } = form;
    const answers = await takeAnswers(
      template ? questionsOf(propose(template)) : [],
      entered.answers,
    );
    if (!answers) return undefined;
    const costFault = jobCost && faultInJobCost(jobCost, codesOffered, session);
    if (costFault) return costFault;
    const formAnswers = await takeAnswers(fieldsOf(typeForm), entered.formAnswers);
    if (!formAnswers) return undefined;
    return newOrderOf({ form, entered, answers, formAnswers }, session, photos.upload, alongside);
  }
  bindEvent(create, 'click', () => order.create(make, 'Work order created!'));
}

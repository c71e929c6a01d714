/**
 * The form of a new work order, drawn into the elements of its host. Its draft stays on the device until the
 * order is created or the draft is discarded.
 */
import { html, render } from 'lit-html';
import {
  getBuilding,
  getBuildingTag,
  getPartialBuildingList,
  getSummaryTag,
} from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import { agreesToLose } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { takeAnswers } from '../../forms/answer-fields.ts';
import { questionsOf } from '../../forms/custom-questions.ts';
import { isTemplateAwaited, propose, templateOf, templatesKey } from '../../forms/templates.ts';
import { questionsOf as fieldsOf } from '../../forms/work-order-form.ts';
import { bindEvent } from '../../kit/controls/binding.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { loading } from '../../kit/views/states.ts';
import { newPhotos } from '../../photos/new-photos.ts';
import { newRecord } from '../../records/new-record.ts';
import { watching } from '../../records/watch.ts';
import { workOrders } from '../repository.ts';
import type { WorkOrder } from '../work-order.ts';
import { faultInJobCost } from './costs.ts';
import { clearsEntered, UNTOUCHED, type Entered } from './entered.ts';
import { fieldsOfForm } from './fields.ts';
import { buildingIdOf, faultIn, formOf, type Known } from './form.ts';
import { positionSection } from './position-section.ts';
import { newOrderOf } from './new-order.ts';
import { tenantKeysOf, tenantsOf } from './tenants.ts';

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
  const { module = '', id = '' } = seed.opener ?? {};
  const order = await newRecord(
    workOrders,
    {
      draftKey: `newWO_${module}_${id}`,
      marker: 'VANTROIDENTWOID',
      noun: 'work order',
      untouched: { ...UNTOUCHED, seed },
      fixed: ['seed'],
      content,
      created,
    },
    signal,
  );
  const { typed } = order;

  /** Undefined before the first read. */
  let known: Known | undefined;
  const setup = { suffix: 'WOCreate', screen: 'wo', given: typed.value.seed.documents ?? [] };
  const photos = await newPhotos(order, setup, draw);
  const position = positionSection(() => typed.value, enter, draw, signal);

  /** Reads what depends on the choices. It is watched, since it may arrive while the form is open. */
  const source = {
    keys: [] as readonly string[],
    async read(): Promise<Known> {
      const { issueType } = typed.value;
      const buildings = await getPartialBuildingList('names');
      const buildingId = buildingIdOf(typed.value, buildings) ?? '';
      source.keys = [getSummaryTag('names'), getBuildingTag(buildingId), templatesKey()];
      const [building, template, isAwaited] = await Promise.all([
        getBuilding(buildingId),
        issueType ? templateOf(issueType) : undefined,
        issueType ? isTemplateAwaited(issueType) : false,
      ]);
      if (building) source.keys = [...source.keys, ...tenantKeysOf(building)];
      return {
        session: getPMO(),
        buildings,
        building,
        tenants: building && (await tenantsOf(building)),
        template:
          template?.onStatus === 'New' && template.questions.length > 0 ? template : undefined,
        isTemplateAwaited: isAwaited,
      };
    },
  };
  const readKnown = watching(
    source,
    (latest) => {
      known = latest;
      draw();
    },
    signal,
  );
  await readKnown();

  function draw(): void {
    if (!known) return;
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

  async function enter(fields: Partial<Entered>): Promise<void> {
    const losesInput = clearsEntered(fields, typed.value);
    if (losesInput && !(await agreesToLose(STRINGS.PREV_DATA_LOST))) return draw();
    typed.change(fields);
    if ('building' in fields || 'issueType' in fields) await readKnown();
    else if (!signal.aborted) draw();
  }

  async function make() {
    // Read again: questions that the screen doesn't show yet may have to be answered.
    const latest = await source.read();
    const entered = typed.value;
    const { session } = latest;
    const form = formOf(entered, latest);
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

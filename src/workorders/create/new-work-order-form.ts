/**
 * Where a new work order is entered, in whatever element holds it. What is entered stays on the device
 * until it is saved or given up, for whoever has opened the form.
 */
import { html, render } from 'lit-html';
import { getBuilding, getPartialBuildingList } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import { onChanged } from '../../core/store/store.ts';
import { confirm, nalert } from '../../core/strings/alerts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { exec } from '../../device/bridge.ts';
import { takeAnswers } from '../../forms/answer-fields.ts';
import { questionsOf } from '../../forms/custom-questions.ts';
import { propose, templateOf } from '../../forms/templates.ts';
import { questionsOf as fieldsOf } from '../../forms/work-order-form.ts';
import { bindEvent } from '../../kit/controls/binding.ts';
import { draft } from '../../kit/drafts.ts';
import { attempt } from '../../kit/failures.ts';
import { say } from '../../kit/news.ts';
import { loading } from '../../kit/views/states.ts';
import { decodeAttachment } from '../../photos/attachment.ts';
import { shelfFor } from '../../photos/gallery/gallery.ts';
import type { WorkOrderSeed } from '../../records/new-work-order.ts';
import { newPlaceholder } from '../../records/reference.ts';
import { workOrders } from '../repository.ts';
import type { WorkOrder } from '../work-order.ts';
import { faultInJobCost } from './costs.ts';
import { UNTOUCHED, type Entered } from './entered.ts';
import { fieldsOfForm } from './fields.ts';
import { buildingIdOf, faultIn, formOf, type Known } from './form.ts';
import { photosSection, unsavedPhotoTo } from './photos-section.ts';
import { positionSection } from './position-section.ts';
import { saveNewWorkOrder } from './save.ts';
import { tenantsOf } from './tenants.ts';

export interface Host {
  readonly content: HTMLElement;
  /** The button that saves it. */
  readonly create: HTMLElement;
}

const YES = 2;

export async function newWorkOrderForm(
  { content, create }: Host,
  given: WorkOrderSeed,
  created: (order: WorkOrder) => unknown,
  signal: AbortSignal,
) {
  render(loading(), content);
  const session = getPMO();
  const { module = '', id = '' } = given.opener ?? {};
  const draftKey = `newWO_${module}_${id}`;
  const photoKey = `${draftKey}_photo`;
  const [typed, buildings] = await Promise.all([
    draft(draftKey, UNTOUCHED, signal),
    getPartialBuildingList('names'),
  ]);
  const { placeholder: kept } = typed.value;
  // The client may have ended while it was being saved.
  if (kept && (await workOrders.read(kept))) await typed.discard();
  const seed = typed.value.seed ?? given;
  const placeholder = typed.value.placeholder ?? newPlaceholder('VANTROIDENTWOID');
  const begun = { seed, placeholder };

  let known: Known = { session, buildings, building: undefined, tenants: [], template: undefined };
  let learning: Promise<void> | undefined;
  const [shelf] = await Promise.all([
    shelfFor((seed.documents ?? []).map(decodeAttachment)),
    learn(),
  ]);
  const photos = photosSection(typed, begun, photoKey, shelf, draw);
  const position = positionSection(() => typed.value, enter, draw, signal);
  draw();

  function draw(): void {
    const form = formOf(typed.value, known, seed);
    const entering = { entered: typed.value, known, seed, enter };
    render(
      html`<div class="fields">
        ${fieldsOfForm(form, entering, photos())}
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
    const buildingId = buildingIdOf(typed.value, seed, buildings);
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
    typed.change({ ...fields, ...begun });
    if ('building' in fields || 'issueType' in fields) await learn();
    if (!signal.aborted) draw();
  }

  async function save(): Promise<void> {
    // A question that is still being read may have to be answered.
    for (let one; one !== learning;) await (one = learning);
    const entered = typed.value;
    const form = formOf(entered, known, seed);
    const fault = faultIn(form);
    if (fault) {
      await nalert(fault.text);
      document.getElementById(fault.field)?.focus();
      return;
    }
    const { template } = form;
    const answers = await takeAnswers(
      template ? questionsOf(propose(template)) : [],
      entered.answers,
    );
    if (!answers) return;
    const faultInCosts = form.jobCost && faultInJobCost(form.jobCost);
    if (faultInCosts) return nalert(faultInCosts);
    const formAnswers = await takeAnswers(fieldsOf(form.typeForm), entered.formAnswers);
    if (!formAnswers) return;
    const filled = { placeholder, form, entered, seed, answers, formAnswers };
    let order: WorkOrder;
    content.inert = true;
    try {
      order = await saveNewWorkOrder(filled, session, [
        typed.removal,
        ...unsavedPhotoTo(placeholder, photoKey),
      ]);
    } catch (error) {
      if (await leaveCreated()) return;
      throw error;
    } finally {
      content.inert = false;
    }
    await typed.discard();
    say('Work order created!');
    await created(order);
  }
  let isSaving = false;
  bindEvent(create, 'click', async () => {
    isSaving = true;
    await save().finally(() => (isSaving = false));
  });

  /** Leads away from an order that was created in another window; false when there is none. */
  async function leaveCreated(): Promise<boolean> {
    const order = await workOrders.read(placeholder);
    if (!order) return false;
    say('This work order has been created in another window.');
    await created(order);
    return true;
  }
  onChanged((keys, elsewhere) => {
    if (elsewhere && keys.includes(workOrders.key(placeholder))) void attempt(leaveCreated);
  }, signal);

  /** Asks first when something was entered; false when the user stays. */
  async function giveUp(): Promise<boolean> {
    // What is being saved can't be given up.
    if (isSaving) return false;
    if (!typed.isUnsaved) return true;
    if ((await confirm(STRINGS.PREV_DATA_LOST, STRINGS.CANCEL_YES_BUTTONS)) !== YES) return false;
    const photo = await draft(photoKey, { address: '' }, signal);
    const taken = [...typed.value.photos, photo.value];
    await typed.discard();
    await photo.discard();
    for (const { address } of taken) await exec('Files', 'remove', [address]);
    return true;
  }
  return { giveUp };
}

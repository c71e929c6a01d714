/**
 * The work-order editor, inside whatever screen hosts it. It shows the work order at once as the
 * device has it and again after every change, whoever made it; each section draws its own part.
 */
import { html, nothing, render } from 'lit-html';
import { getBuilding } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import { loading } from '../../kit/views/states.ts';
import { follow } from '../../records/follow.ts';
import { historySection } from '../../records/history-section.ts';
import { draw, type Section } from '../../records/sections.ts';
import { onUnsent } from '../../records/unsent.ts';
import type { WorkOrderHost } from '../../records/work-order-host.ts';
import { updateSingleWO } from '../loaders.ts';
import { workOrders } from '../repository.ts';
import { saveWorkOrder } from '../saving.ts';
import type { WorkOrder } from '../work-order.ts';
import { missing } from './missing.ts';
import type { Editor, MakeSection, Scene } from './section.ts';
import { commentSection } from './sections/add-comment.ts';
import { detailsSection } from './sections/details.ts';
import { nextStep, scheduled } from './sections/next-step.ts';
import { summary } from './sections/summary.ts';
import { statusSection } from './sections/update-status.ts';
import './editor.css';

/** From top to bottom. */
const SECTIONS: readonly MakeSection[] = [
  () => summary,
  () => scheduled,
  commentSection,
  detailsSection,
  statusSection,
  () => history,
];

const HISTORY = { section: 'liHistory', list: 'historyList' };
const history = ({ order, isUnsent }: Scene) => historySection(HISTORY, order.history, isUnsent);

/** Shows the work order until the signal ends. What is drawn then stays until the host is cleared. */
export async function editWorkOrder(
  host: WorkOrderHost,
  id: string,
  signal: AbortSignal,
): Promise<void> {
  let shown: Pick<Scene, 'order' | 'building'> | undefined;
  let sections: Promise<readonly Section<Scene>[]> | undefined;
  let made: readonly Section<Scene>[] = [];
  let unsent: ReadonlySet<string> = new Set();

  function makeSections({ externalMapping, serviceRequestId }: WorkOrder) {
    const editor: Editor = {
      host,
      signal,
      // The same before and after the server has given the work order its number.
      draftKey: `wo_${externalMapping || serviceRequestId}`,
      save: (writes, alongside) => saveWorkOrder(shown!.order, writes, alongside),
      redraw,
    };
    return Promise.all([nextStep, ...SECTIONS].map(async (make) => make(editor)));
  }

  async function show(order: WorkOrder | undefined): Promise<void> {
    if (!order) {
      render('Work Order', host.title);
      render(html`<div id="woLoading">${loading()}</div>`, host.content);
      return;
    }
    sections ??= makeSections(order);
    const [building, ready] = await Promise.all([getBuilding(order.buildingId), sections]);
    shown = { order, building };
    made = ready;
    redraw();
  }

  function redraw(): void {
    if (!shown || signal.aborted) return;
    const isUnsent = unsent.has(workOrders.key(shown.order.serviceRequestId));
    const scene = { ...shown, session: getPMO(), now: Date.now(), isUnsent };
    const [actions, ...drawn] = draw(made, scene);
    render(placeOf(shown.order), host.title);
    const hadFocus = host.actions.contains(document.activeElement);
    render(actions, host.actions);
    render(html`<div id="woAccordian" class="sections">${drawn}</div>`, host.content);
    // The pressed button is gone: who uses the keyboard or listens goes on with what is there now.
    if (hadFocus && document.activeElement === document.body) {
      const next = host.actions.firstElementChild as HTMLElement | null;
      (next ?? host.title).focus({ preventScroll: true });
    }
  }

  void onUnsent((keys) => {
    unsent = keys;
    redraw();
  }, signal);
  const source = { key: workOrders.key, read: workOrders.read, renew: updateSingleWO };
  await follow(source, id, show, signal);
  if (shown || signal.aborted) return;
  const reopen = () => host.reopen(id);
  render(missing(reopen, signal), host.content);
}

/** Takes away all that an editor has drawn. */
export function clear({ title, content, actions }: WorkOrderHost): void {
  for (const element of [title, content, actions]) render(nothing, element);
}

function placeOf({ buildingName, suite, floor, location }: WorkOrder) {
  return html`${buildingName}<small
      >${[suite, floor, location].filter(Boolean).join(' : ')}</small
    >`;
}

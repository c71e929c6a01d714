/** Shows the button for a new inspection to users who may create one and have a template and a building. */
import { getPartialBuildingList } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { transition } from '../../kit/pages.ts';
import { watch } from '../../records/watch.ts';
import { quietly } from '../../sync/engine/failure.ts';
import { renewTemplates, templates } from '../templates.ts';

/** Lasts for one visit of the list. The templates are read again meanwhile. */
export function offerNew(signal: AbortSignal): void {
  const { createInspections } = getPMO();
  if (!createInspections) return;
  const footer = getDOM('divInspListSubH');
  bindEvent('btnNewInsp', 'click', () => transition('pageNewInsp'));
  async function show(rows: readonly unknown[]): Promise<void> {
    const buildings = await getPartialBuildingList('hasInspectionsModule');
    const isSomewhere = buildings.some(({ hasInspectionsModule }) => hasInspectionsModule);
    footer.hidden = rows.length === 0 || !isSomewhere;
  }
  void watch(templates, (rows) => void show(rows), signal);
  void quietly(renewTemplates());
}

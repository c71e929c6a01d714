/**
 * The page that searches the equipment of a building: on the device, which loads all of it when the building
 * is first chosen, and with a network also on the server.
 */
import { render } from 'lit-html';
import { getDOM } from '../../kit/controls/binding.ts';
import { attempt } from '../../kit/failures.ts';
import type { OpenPage, Visit } from '../../kit/pages.ts';
import { refreshIndicator } from '../../records/refresh-indicator.ts';
import { watch } from '../../records/watch.ts';
import { searchedBuilding } from '../building-choice.ts';
import { renewLayouts } from '../loaders.ts';
import { equipmentCodes } from '../repository.ts';
import markup from './eq-search-page.html?raw';
import { searchActions, searchForm } from './search-view.ts';
import { Search } from './search.ts';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    /** `code` was scanned and isn't assigned yet: it is for the equipment that is found here. '' for none. */
    pageEqSearch: { readonly code: string };
  }
}

export function pageEqSearchLoaded({ args, signal }: OpenPage<'pageEqSearch'>): void {
  const holders = { content: getDOM('eqSearchAccordion'), actions: getDOM('eqSearchActions') };
  void attempt(() => showSearch(holders, args.code, signal));
}

export function pageEqSearchShown({ signal }: Visit<'pageEqSearch'>): void {
  void renewLayouts();
  refreshIndicator('refreshIndicatorEqSearch', 'pms', signal);
}

async function showSearch(
  { content, actions }: Readonly<Record<'content' | 'actions', HTMLElement>>,
  code: string,
  signal: AbortSignal,
): Promise<void> {
  const buildings = await searchedBuilding('ddBuildingEq');
  const search = new Search(code, draw, signal);

  function draw(): void {
    if (signal.aborted) return;
    const choice = buildings.control(search.building, (chosen) => search.chooseBuilding(chosen));
    render(searchForm(search, choice), content);
    render(searchActions(search), actions);
  }

  if (code) {
    const owner = { keys: equipmentCodes.keys, read: () => equipmentCodes.find(code) };
    const show = (machine: unknown) => {
      search.code = machine ? '' : code;
      draw();
    };
    void watch(owner, show, signal);
  }
  await search.chooseBuilding(buildings.first);
}

/** The page that assigns a scanned code to a location: a floor, a suite, or a place within one. */
import { html, nothing, render } from 'lit-html';
import type { Building } from '../../buildings/building.ts';
import { getBuilding } from '../../buildings/buildings.ts';
import { locationCodes } from '../../buildings/locations/location-codes.ts';
import { locate, type Location } from '../../buildings/locations/locations.ts';
import { getPMO } from '../../core/session/session.ts';
import { agrees, nalert } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { byName } from '../../core/text/by-name.ts';
import type { Named } from '../../core/text/decode.ts';
import { getDOM, tap } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { readFormValues } from '../../kit/controls/form-values.ts';
import { attempt } from '../../kit/failures.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { fact } from '../../kit/views/facts.ts';
import { quietly } from '../../sync/engine/failure.ts';
import { renewList } from '../../sync/engine/fresh.ts';
import { searchedBuilding, type Chosen } from '../building-choice.ts';
import { codesOf, assignCode, wordFor, type Level } from './changes.ts';
import markup from './add-qr-to-location-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageAddQRtoLocation: { readonly code: string };
  }
}

const NONE = { id: '', name: '-- Select --' };
const NOWHERE: Location = { floorId: '', suiteId: '', inOficeLocationId: '' };

export function pageAddQRtoLocationLoaded(opened: OpenPage<'pageAddQRtoLocation'>): void {
  const holders = {
    content: getDOM('qrLocationSearchAccordion'),
    actions: getDOM('qrLocationActions'),
  };
  void attempt(() => offerPlaces(holders, opened));
}

async function offerPlaces(
  { content, actions }: Readonly<Record<'content' | 'actions', HTMLElement>>,
  { args: { code }, leave, signal }: OpenPage<'pageAddQRtoLocation'>,
): Promise<void> {
  const buildings = await searchedBuilding('ddBuildingQRLocation');
  let chosen = buildings.first;
  let building: Building | undefined;
  const noun = getPMO().referToFloorAs;
  const levels: readonly { readonly level: Level | undefined; readonly name: string }[] = [
    { level: undefined, name: '-- Select --' },
    { level: 'floor', name: noun },
    { level: 'suite', name: 'Suite' },
    { level: 'place', name: 'In-Office Location' },
  ];
  let level: Level | undefined;
  let location = NOWHERE;

  async function chooseBuilding(next: Chosen): Promise<void> {
    chosen = next;
    building = undefined;
    level = undefined;
    location = NOWHERE;
    draw();
    const found = next.buildingId ? await getBuilding(next.buildingId) : undefined;
    // The user may have chosen another building meanwhile.
    if (chosen !== next) return;
    building = found;
    draw();
  }

  function changeLocation(changes: Partial<Location>): void {
    location = { ...location, ...changes };
    draw();
  }

  async function assign(to: Level): Promise<void> {
    const word = wordFor(to);
    const isTaken = (await codesOf(location)).length > 0;
    const question = isTaken
      ? `This ${word}${STRINGS.ALREADY_HAS_ASSOCIATION}`
      : `${STRINGS.WOULD_YOU_ASSOCIATE}${word}?`;
    if (!(await agrees(question))) return;
    await assignCode(code, chosen.buildingId, location, readFormValues(content));
    void nalert(isTaken ? STRINGS.REASSOCIATION_SUCCESS : `${STRINGS.ASSOCIATION_SUCCESS}${word}`);
    await leave();
  }

  function select(id: string, label: string, rows: readonly Named[], node: keyof Location) {
    const all = [NONE, ...rows.toSorted(byName)];
    return choice({
      id,
      label,
      rows: all,
      chosen: all.find((row) => row.id === location[node]),
      choose: (row) =>
        changeLocation({
          ...(node === 'floorId' && NOWHERE),
          ...(node === 'suiteId' && { inOficeLocationId: '' }),
          [node]: row.id,
        }),
    });
  }

  function draw(): void {
    if (signal.aborted) return;
    const { floor, suite, place } = locate(building, location);
    const target = level && { floor, suite, place }[level];
    render(
      html`<div class="card fields">
        <dl class="facts">${fact('LAST SCANNED QR CODE', code, 'location-record-code-number')}</dl>
        ${buildings.control(chosen, chooseBuilding)}
        ${choice({
          id: 'ddCategoryQRLocation',
          label: 'ASSOCIATE CODE WITH:',
          rows: levels,
          chosen: levels.find((one) => one.level === level),
          choose(one) {
            level = one.level;
            location = NOWHERE;
            draw();
          },
        })}
        ${
          level
            ? select('ddFloorQRLocation', noun.toUpperCase(), building?.allFloors ?? [], 'floorId')
            : nothing
        }
        ${
          level && level !== 'floor'
            ? select('ddSuiteQRLocation', 'SUITE', floor?.suites ?? [], 'suiteId')
            : nothing
        }
        ${
          level === 'place'
            ? select(
                'ddInOfficeLocationQRLocation',
                'IN-OFFICE LOCATION',
                // In other forms this list has a row for no choice.
                (suite?.inOfficeLocations ?? []).filter(({ id }) => id !== '0'),
                'inOficeLocationId',
              )
            : nothing
        }
      </div>`,
      content,
    );
    render(
      level && target
        ? html`<button id="btnAddQRtoLocation" class="main" @click=${tap(() => assign(level!))}>
            Add This Code to Location Record
          </button>`
        : nothing,
      actions,
    );
  }

  // A colleague may have assigned a code to the location meanwhile.
  void quietly(
    renewList(locationCodes.key, (run) => locationCodes.load(run), { isAskedFor: true }),
  );
  await chooseBuilding(chosen);
}

/** The form in which a piece of equipment is added or changed. */
import { html, nothing, render } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import type { Building } from '../../buildings/building.ts';
import { getBuilding } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { byName } from '../../core/text/by-name.ts';
import type { Named } from '../../core/text/decode.ts';
import { tap } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { dateField } from '../../kit/controls/fields.ts';
import { say } from '../../kit/news.ts';
import type { RecordHost } from '../../records/editor/editor.ts';
import { layoutFor, layouts } from '../fields/layout.ts';
import { filledSection } from '../fields/own-fields.ts';
import { DETAILS, MEASUREMENTS, USUAL, type UsualName } from '../fields/usual.ts';
import { allEquipment } from '../repository.ts';
import { ownSections, type Chosen, type Entered } from './entered.ts';
import { adding, blankIn, changing } from './entry.ts';

type Opened =
  | { readonly id: string; readonly code: string }
  | { readonly buildingId: string; readonly code: string };

const NONE: Chosen = { id: '', name: '-- Select --' };
const LONGEST_NAME = 100;
const LONGEST_NOTES = 400;

export async function showForm(
  host: RecordHost,
  opened: Opened,
  signal: AbortSignal,
): Promise<void> {
  const isNew = 'buildingId' in opened;
  const equipment = isNew ? await blankIn(opened.buildingId) : await allEquipment.read(opened.id);
  if (!equipment) {
    // In another window.
    say(STRINGS.EQ_DELETED);
    await host.leave();
    return;
  }
  const session = getPMO();
  const [building, allLayouts] = await Promise.all([
    getBuilding(equipment.buildingId),
    layouts.read(),
  ]);
  const layoutOf = ({ category }: Entered) => layoutFor(allLayouts, category.id);
  const { typed, save } = isNew
    ? await adding(host, equipment, opened.code, layoutOf, signal)
    : await changing(host, equipment, layoutOf, signal);

  function enter(changes: Partial<Entered>): void {
    typed.change(changes);
    draw();
  }

  async function cancel(): Promise<void> {
    await typed.discard();
    await host.leave();
  }

  const text = (field: 'name' | 'where' | UsualName, id: string, label: string, longest?: number) =>
    html`<label class="field">
      ${label}
      <input
        id=${id}
        autocomplete="off"
        maxlength=${longest ?? nothing}
        .value=${live(typed.value[field])}
        @input=${({ target }: Event) => typed.change({ [field]: (target as HTMLInputElement).value })}
      />
    </label>`;

  function usual(names: object) {
    return (Object.keys(names) as UsualName[]).map((field) => {
      const { id, label, isDate } = USUAL[field];
      const change = (value: string) => enter({ [field]: value });
      return isDate
        ? dateField({ id, label, value: typed.value[field], change })
        : text(field, id, label);
    });
  }

  /** What is chosen now has a row, whether or not the list still has it. */
  function select(
    field: 'category' | 'floor' | 'suite' | 'vendor',
    id: string,
    label: string,
    offered: readonly Named[],
    isRequired = false,
  ) {
    const chosen = typed.value[field];
    const isKnown = offered.some((row) => row.id === chosen.id);
    const rows = isKnown || !chosen.id ? offered : [...offered, chosen];
    return choice<Named>({
      id,
      label,
      isRequired,
      rows,
      chosen: rows.find((row) => row.id === chosen.id),
      textOf: ({ id: rowId, name }) => name || rowId,
      choose: ({ id: rowId, name }) =>
        enter({
          [field]: { id: rowId, name: rowId ? name : '' },
          ...(field === 'floor' && { suite: { id: '', name: '' } }),
        }),
    });
  }

  const notes = () =>
    html`<label class="field">
      NOTES
      <textarea
        id="editFieldNotes"
        maxlength=${LONGEST_NOTES}
        .value=${live(typed.value.notes)}
        @input=${({ target }: Event) => typed.change({ notes: (target as HTMLTextAreaElement).value })}
      ></textarea>
    </label>`;

  function draw(): void {
    if (signal.aborted) return;
    const { floor, critical, status } = typed.value;
    const own = ownSections(equipment!, typed.value, layoutOf(typed.value));
    const { allFloors = [] } = building ?? {};
    const suites = allFloors.find(({ id }) => id === floor.id)?.suites ?? [];
    const isKnown = !status || session.equipmentStatusTypes.some(({ id }) => id === status);
    const statuses = isKnown
      ? session.equipmentStatusTypes
      : [...session.equipmentStatusTypes, { id: status, name: status }];
    render(
      html`${isNew ? 'Add Equipment' : 'Edit Equipment'}<small
          >${equipment!.location.building}</small
        >`,
      host.title,
    );
    render(
      html`<div class="sections">
        <section class="fields">
          ${text('name', 'txtNameEq2', 'NAME', LONGEST_NAME)}
          ${choice({
            id: 'ddStatusEq2',
            label: 'STATUS',
            rows: statuses,
            chosen: statuses.find(({ id }) => id === status),
            choose: ({ id }) => enter({ status: id }),
          })}
          ${select('category', 'ddCategoryEq2', 'CATEGORY', session.equipmentCategoryTypes)}
          ${
            equipment!.isTemplateAssociated
              ? html`<p id="chEqCriticalLabel">${critical ? 'Critical' : 'Non-critical'}</p>`
              : html`<label class="tick">
                  <input
                    type="checkbox"
                    id="chkEqCritical2"
                    .checked=${live(critical)}
                    @change=${({ target }: Event) =>
                      enter({ critical: (target as HTMLInputElement).checked })}
                  />
                  CRITICAL
                </label>`
          }
        </section>
        <details id="liEqLocation" open>
          <summary><h3>Location</h3></summary>
          <div class="fields">
            ${select('floor', 'ddFloorEq2', session.referToFloorAs.toUpperCase(), [NONE, ...allFloors])}
            ${select(
              'suite',
              'ddSuiteEq2',
              STRINGS.SUITE,
              [NONE, ...suites.toSorted(byName)],
              floor.id !== '',
            )}
            ${own ? nothing : text('where', 'editFieldLocation', STRINGS.LOCATION)}
          </div>
        </details>
        ${
          own
            ? html`<section class="fields">${notes()}</section>
                ${own.map((section) =>
                  filledSection(section, (id, value) =>
                    enter({ own: { ...typed.value.own, [id]: value } }),
                  ),
                )}`
            : html`<details id="liEqDetails" open>
                  <summary><h3>Details</h3></summary>
                  <div class="fields">
                    ${usual(DETAILS)}
                    ${select('vendor', 'ddVendorEq2', 'VENDOR', [NONE, ...vendorsOf(building)])}
                    ${notes()}
                  </div>
                </details>
                <details id="liEqMeasurments" open>
                  <summary><h3>Measurements</h3></summary>
                  <div class="fields">${usual(MEASUREMENTS)}</div>
                </details>`
        }
      </div>`,
      host.content,
    );
    render(
      html`<button id="btnEqRecordCancel" @click=${tap(cancel)}>Cancel</button>
        <button id=${isNew ? 'btnEqRecordNew' : 'btnEqRecordSave'} class="main" @click=${tap(save)}>
          Save
        </button>`,
      host.actions,
    );
  }
  draw();
}

function vendorsOf(building: Building | undefined): readonly Named[] {
  return (building?.assignees ?? []).filter(
    ({ type, isCompany }) => type === 'vendor' && isCompany,
  );
}

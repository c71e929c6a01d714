/**
 * The form in which a piece of equipment is added or changed. What is typed stays until it is saved or
 * given up, wherever the user looks meanwhile and whatever the server says of the record.
 */
import { html, nothing, render } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import type { Building } from '../../buildings/building.ts';
import { getBuilding } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import { nalert } from '../../core/strings/alerts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { byName } from '../../core/text/by-name.ts';
import type { Named } from '../../core/text/decode.ts';
import { tap } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { dateField } from '../../kit/controls/fields.ts';
import { draft } from '../../kit/drafts.ts';
import { say } from '../../kit/news.ts';
import type { RecordHost } from '../../records/editor/editor.ts';
import { lastingId, newPlaceholder } from '../../records/reference.ts';
import { addEquipment, saveEquipment } from '../changes.ts';
import { decodeEquipment, type Equipment } from '../equipment.ts';
import { layoutFor, layouts } from '../fields/layout.ts';
import { faultOf, filled, filledSection } from '../fields/own-fields.ts';
import { DETAILS, MEASUREMENTS, USUAL, type UsualName } from '../fields/usual.ts';
import { allEquipment } from '../repository.ts';
import { changed, enteredIn, sectionsFor, type Chosen, type Entered } from './entered.ts';

type Opened =
  | { readonly id: string; readonly code: string }
  | { readonly buildingId: string; readonly code: string };

interface Typed extends Entered {
  /** Names a new record from the first word on: the same draft in two windows makes one record. */
  readonly placeholder: string;
}

const NONE: Chosen = { id: '', name: '-- Select --' };
const LONGEST_NAME = 100;
const LONGEST_NOTES = 400;

export const draftOf = (equipment: Equipment) => `eqRecord_${lastingId(equipment)}_edit`;

export async function showForm(
  host: RecordHost,
  opened: Opened,
  signal: AbortSignal,
): Promise<void> {
  const { code } = opened;
  const isNew = 'buildingId' in opened;
  const equipment = isNew ? await blank(opened.buildingId) : await allEquipment.read(opened.id);
  if (!equipment) {
    // In another window.
    say(STRINGS.EQ_DELETED);
    await host.leave();
    return;
  }
  const [building, allLayouts] = await Promise.all([
    getBuilding(equipment.buildingId),
    layouts.read(),
  ]);
  const key = isNew ? `eqRecord_new_${equipment.buildingId}` : draftOf(equipment);
  const before = { ...enteredIn(equipment), placeholder: '' };
  const typed = await draft<Typed>(key, before, signal);
  const { placeholder: begun } = typed.value;
  // The client may have ended while it was being saved.
  if (begun && (await allEquipment.read(begun))) await typed.discard();
  const placeholder = typed.value.placeholder || newPlaceholder('VANTROEQID');
  const session = getPMO();

  const layout = () => layoutFor(allLayouts, typed.value.category.id);
  const sections = () => {
    const own = sectionsFor(equipment, typed.value, layout());
    return own && filled(own, typed.value.own);
  };

  function type(changes: Partial<Entered>): void {
    typed.change({ ...changes, ...(isNew && { placeholder }) });
  }

  function enter(changes: Partial<Entered>): void {
    type(changes);
    draw();
  }

  /** The first fault, in words. */
  function fault({ name, floor, suite }: Entered): string | undefined {
    if (!name.trim()) return STRINGS.NAME_REQUIRED;
    if (floor.id && !suite.id) return STRINGS.SUITE_REQUIRED;
    return faultOf(sections() ?? []);
  }

  async function save(): Promise<void> {
    const taken = typed.value;
    const wrong = fault(taken);
    if (wrong) return nalert(wrong);
    // What is typed from now on would be lost.
    host.content.inert = true;
    try {
      await keep(taken);
    } finally {
      host.content.inert = false;
    }
    await typed.discard();
    say(isNew ? STRINGS.RECORD_ADDED : STRINGS.CHANGES_SAVED);
    await host.leave(isNew ? { to: ['pageEqRecord', { id: placeholder, code }] } : {});
  }

  async function keep(taken: Typed): Promise<void> {
    const own = layout();
    const stored = await allEquipment.read(isNew ? placeholder : equipment!.id);
    if (isNew && !stored) {
      await addEquipment(placeholder, changed(equipment!, taken, own), [typed.removal]);
      return;
    }
    // It may have come anew, or from another window: only what was typed here is laid over it.
    const names = Object.keys(taken) as (keyof Typed)[];
    const changes = Object.fromEntries(
      names.filter((name) => taken[name] !== before[name]).map((name) => [name, taken[name]]),
    );
    const over = (now: Equipment) => changed(now, { ...enteredIn(now), ...changes }, own);
    await saveEquipment(stored ?? equipment!, over, [typed.removal]);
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
        @input=${({ target }: Event) => type({ [field]: (target as HTMLInputElement).value })}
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
        @input=${({ target }: Event) => type({ notes: (target as HTMLTextAreaElement).value })}
      ></textarea>
    </label>`;

  function draw(): void {
    if (signal.aborted) return;
    const { floor, critical, status } = typed.value;
    const own = sections();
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

/** A new one begins as working, in the first category. */
async function blank(buildingId: string): Promise<Equipment> {
  const building = await getBuilding(buildingId);
  const [category] = getPMO().equipmentCategoryTypes;
  return decodeEquipment({
    status: 'Operational',
    categoryId: category?.id,
    categoryName: category?.name,
    location: { buildingId, building: building?.buildingName },
  });
}

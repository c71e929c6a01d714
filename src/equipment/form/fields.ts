/** The fields in the form of a piece of equipment: the usual ones, or its organization's custom fields. */
import { html, nothing } from 'lit-html';
import type { Building } from '../../buildings/building.ts';
import { sayBuildingMissing } from '../../buildings/not-here.ts';
import { getPMO } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { byName } from '../../core/text/by-name.ts';
import type { Named } from '../../core/text/decode.ts';
import { choice } from '../../kit/controls/choice.ts';
import { dateField, textField, tick } from '../../kit/controls/fields.ts';
import { awaited } from '../../kit/views/missing-data.ts';
import type { Equipment } from '../equipment.ts';
import type { Section } from '../fields/layout.ts';
import { filledSection } from '../fields/own-fields.ts';
import { DETAILS, MEASUREMENTS, USUAL, type UsualName } from '../fields/usual.ts';
import type { Entered } from './entered.ts';

interface Entering {
  readonly equipment: Equipment;
  /** Undefined if it is not on the device. */
  readonly building: Building | undefined;
  readonly entered: Entered;
  /** The custom sections of its category, if it has any. */
  readonly own: readonly Section[] | undefined;
  readonly enter: (changes: Partial<Entered>) => unknown;
}

const NONE: Named = { id: '', name: '-- Select --' };
const LONGEST_NAME = 100;
const LONGEST_NOTES = 400;

export function fieldsOfForm(entering: Entering) {
  const { own, entered, enter } = entering;
  return html`<div class="sections">
    ${what(entering)} ${where(entering)}
    ${
      own
        ? html`<section class="fields">${notes(entering)}</section>
            ${own.map((section) =>
              filledSection(section, (typed) => enter({ own: { ...entered.own, ...typed } })),
            )}`
        : usualSections(entering)
    }
  </div>`;
}

function what(entering: Entering) {
  const { equipment, entered, enter } = entering;
  const { equipmentStatusTypes: known, equipmentCategoryTypes: categories } = getPMO();
  const { name, status, critical } = entered;
  const statuses = withChosen(known, status ? { id: status, name: status } : NONE);
  return html`<section class="fields">
    ${textField({
      id: 'txtNameEq2',
      label: 'NAME',
      isRequired: true,
      value: name,
      change: (text) => enter({ name: text }),
      longest: LONGEST_NAME,
    })}
    ${choice({
      id: 'ddStatusEq2',
      label: 'STATUS',
      rows: statuses,
      chosen: statuses.find(({ id }) => id === status),
      choose: ({ id }) => enter({ status: id }),
    })}
    ${select('category', 'ddCategoryEq2', 'CATEGORY', categories, entering)}
    ${
      equipment.isTemplateAssociated
        ? html`<p id="chEqCriticalLabel">${critical ? 'Critical' : 'Non-critical'}</p>`
        : tick({
            id: 'chkEqCritical2',
            label: 'CRITICAL',
            isTicked: critical,
            change: (isCritical) => enter({ critical: isCritical }),
          })
    }
  </section>`;
}

function where(entering: Entering) {
  const { building, entered, own } = entering;
  const { allFloors = [] } = building ?? {};
  // Equipment is always in a suite.
  const floors = allFloors.filter((floor) => floor.suites.length > 0);
  const { suites = [] } = floors.find(({ id }) => id === entered.floor.id) ?? {};
  const floorLabel = getPMO().referToFloorAs.toUpperCase();
  return html`<details id="liEqLocation" open>
    <summary><h2>Location</h2></summary>
    <div class="fields">
      ${building ? nothing : awaited(sayBuildingMissing())}
      ${select('floor', 'ddFloorEq2', floorLabel, [NONE, ...floors], entering)}
      ${select('suite', 'ddSuiteEq2', STRINGS.SUITE, [NONE, ...suites.toSorted(byName)], entering)}
      ${own ? nothing : text('where', 'editFieldLocation', STRINGS.LOCATION, entering)}
    </div>
  </details>`;
}

function usualSections(entering: Entering) {
  const companies = (entering.building?.assignees ?? []).filter(
    ({ type, isCompany }) => type === 'vendor' && isCompany,
  );
  return html`<details id="liEqDetails" open>
      <summary><h2>Details</h2></summary>
      <div class="fields">
        ${usual(DETAILS, entering)}
        ${select('vendor', 'ddVendorEq2', 'VENDOR', [NONE, ...companies], entering)}
        ${notes(entering)}
      </div>
    </details>
    <details id="liEqMeasurments" open>
      <summary><h2>Measurements</h2></summary>
      <div class="fields">${usual(MEASUREMENTS, entering)}</div>
    </details>`;
}

function usual(names: object, entering: Entering) {
  return (Object.keys(names) as UsualName[]).map((name) => {
    const { id, label, isDate } = USUAL[name];
    if (!isDate) return text(name, id, label, entering);
    const change = (date: string) => entering.enter({ [name]: date });
    return dateField({ id, label, value: entering.entered[name], change });
  });
}

function text(name: 'where' | UsualName, id: string, label: string, { entered, enter }: Entering) {
  const change = (typed: string) => enter({ [name]: typed });
  return textField({ id, label, value: entered[name], change });
}

function notes({ entered, enter }: Entering) {
  return textField({
    id: 'editFieldNotes',
    label: 'NOTES',
    value: entered.notes,
    change: (typed) => enter({ notes: typed }),
    longest: LONGEST_NOTES,
    lines: 3,
  });
}

function select(
  name: 'category' | 'floor' | 'suite' | 'vendor',
  id: string,
  label: string,
  offered: readonly Named[],
  { entered, enter }: Entering,
) {
  const rows = withChosen(offered, entered[name]);
  return choice<Named>({
    id,
    label,
    isRequired: name === 'suite' && entered.floor.id !== '',
    rows,
    chosen: rows.find((row) => row.id === entered[name].id),
    textOf: (row) => row.name || row.id,
    choose: (row) =>
      enter({
        [name]: { id: row.id, name: row.id ? row.name : '' },
        ...(name === 'floor' && { suite: { id: '', name: '' } }),
      }),
  });
}

/** The rows, with one for the present choice even if the list no longer has it. */
function withChosen(offered: readonly Named[], chosen: Named): readonly Named[] {
  const isKnown = !chosen.id || offered.some(({ id }) => id === chosen.id);
  return isKnown ? offered : [...offered, chosen];
}

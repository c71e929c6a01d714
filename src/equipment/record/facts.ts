/** The sections that show what is known of a piece of equipment. */
import { html, nothing } from 'lit-html';
import { sayPlace } from '../../buildings/place.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { fact } from '../../kit/views/facts.ts';
import { badge, CRITICAL } from '../../kit/views/rows.ts';
import { unsentBadges } from '../../records/unsent.ts';
import { shownSection } from '../fields/own-fields.ts';
import { DETAILS, MEASUREMENTS, USUAL, type UsualName } from '../fields/usual.ts';
import { formatted } from './notes.ts';
import type { Props } from './section.ts';

export function top(props: Props) {
  const { record: equipment, session, isEdited } = props;
  const { name, categoryName, critical, isPartial, isTemplateAssociated, location } = equipment;
  const status = session.equipmentStatusTypes.find(({ id }) => id === equipment.status);
  return html`<section class="record-top">
    <h2 id="txtNameEq2">${name}</h2>
    <div class="badges">
      ${badge({ label: status?.name ?? equipment.status })} ${critical ? badge(CRITICAL) : nothing}
      ${!critical && isTemplateAssociated ? badge({ label: 'Non-critical' }) : nothing}
      ${unsentBadges(props).map(badge)}
      ${isEdited ? badge({ label: 'Edited, not saved yet', icon: 'edit', tone: 'warn' }) : nothing}
    </div>
    <p>${[categoryName, sayPlace(location)].filter(Boolean).join('\n')}</p>
    ${
      isPartial
        ? html`<p>
            Only what its task says is here yet. The whole record comes with the network, and can be
            edited then.
          </p>`
        : nothing
    }
  </section>`;
}

export function details({ record: equipment, session }: Props) {
  const { location, details: known, measurements, isDefaultLayout, layoutSections } = equipment;
  const values: Readonly<Record<string, unknown>> = { ...known, ...measurements };
  const usual = (names: object) =>
    Object.keys(names).map((name) => fact(USUAL[name as UsualName].label, values[name]));
  const notes = known.notes ? formatted(known.notes) : '';
  return [
    section('liEqLocation', 'Location', [
      fact(session.referToBuildingAs.toUpperCase(), location.building),
      fact(session.referToFloorAs.toUpperCase(), location.floor),
      fact(STRINGS.SUITE, location.suite),
      fact(STRINGS.LOCATION, location.location),
    ]),
    isDefaultLayout
      ? [
          section('liEqDetails', 'Details', [
            ...usual(DETAILS),
            fact('VENDOR', known.vendorName),
            fact('NOTES', notes),
          ]),
          section('liEqMeasurments', 'Measurements', usual(MEASUREMENTS)),
        ]
      : [
          section('li_udf_note_section', 'Notes', [fact('NOTES', notes)]),
          layoutSections.map(shownSection),
        ],
  ];
}

export function closedTasks({ record: { closedTasks: tasks } }: Props) {
  return html`<details id="liEqClosed">
    <summary><h2>Closed Tasks</h2></summary>
    <div class="record-facts">
      ${
        tasks.data.length > 0
          ? tasks.data.map(
              ({ taskId, taskName, assignTo }) =>
                html`<dl class="facts">
                  ${fact('TASK ID', taskId)}${fact('NAME', taskName)}${fact('ASSIGNEE', assignTo)}
                </dl>`,
            )
          : STRINGS.NO_TASKS_FOR_EQ
      }
    </div>
  </details>`;
}

function section(id: string, title: string, facts: readonly unknown[]) {
  const isEmpty = facts.every((one) => one === nothing);
  return html`<details id=${id}>
    <summary><h2>${title}</h2></summary>
    <div class="record-facts">
      ${isEmpty ? 'Nothing entered yet' : html`<dl class="facts">${facts}</dl>`}
    </div>
  </details>`;
}

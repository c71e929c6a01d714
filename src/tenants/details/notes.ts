/** The Notes tab: notes about the tenant, the latest first. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { STRINGS } from '../../core/strings/strings.ts';
import { badge, row, WAITING } from '../../kit/views/rows.ts';
import { empty } from '../../kit/views/states.ts';
import { showChange } from '../../records/refused-rows.ts';
import { refusalBadge } from '../../records/unsent.ts';
import type { ShownNote } from '../notes.ts';
import { tenantKey } from '../repository.ts';
import type { noteEditor } from './note-editor.ts';
import { recency } from './recency.ts';
import type { Props } from './props.ts';
import { shortList } from './short-list.ts';

export function notes(props: Props, editor: ReturnType<typeof noteEditor>): TemplateResult {
  const { tenant, building, known, unknown, unsent } = props;
  const isUnsent = unsent.waiting.has(tenantKey('tenantNotes', tenant.id, building.id));
  return html`<h2>NOTES</h2>
    <div class="fields">${editor.fields}${editor.save}</div>
    ${known.notes.length > 0 ? nothing : (unknown ?? empty({ title: STRINGS.NO_NOTES_FOUND }))}
    ${shortList(
      {
        id: 'tenantDetNotesHistory',
        rows: known.notes,
        idOf: ({ details }) => details,
        row: (note) => noteRow(note, props.now, isUnsent),
      },
      props,
    )}`;
}

function noteRow(note: ShownNote, now: number, isUnsent: boolean): TemplateResult {
  const { createdBy, dateCreated, details, tz, refused } = note;
  if (refused) {
    return row({
      title: createdBy,
      lines: [details],
      when: recency(dateCreated, now),
      badges: [refusalBadge([refused])],
      open: () => showChange(refused),
    });
  }
  return html`<li>
    <details class="note">
      <summary>
        <span class="row-what">
          <span class="row-title">${createdBy}</span>
          <span class="text">${details}</span>
          ${isUnsent && tz > 0 ? badge(WAITING) : nothing}
        </span>
        <span class="row-when">${recency(dateCreated, now)}</span>
      </summary>
    </details>
  </li>`;
}

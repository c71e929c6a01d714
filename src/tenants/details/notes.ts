/** What was said to a tenant and heard from them, the latest first. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { STRINGS } from '../../core/strings/strings.ts';
import { badge, WAITING } from '../../kit/views/rows.ts';
import { empty } from '../../kit/views/states.ts';
import { tenantKey } from '../repository.ts';
import type { Note } from '../tenant.ts';
import { recency } from './recency.ts';
import type { Scene } from './scene.ts';
import { shortList } from './short-list.ts';

export function notes(scene: Scene, editor: TemplateResult): TemplateResult {
  const { tenant, building, known, unknown, unsent } = scene;
  const isUnsent = unsent.has(tenantKey('tenantNotes', tenant.id, building.id));
  return html`<h2>NOTES</h2>
    ${editor}
    ${known.notes.length > 0 ? nothing : (unknown ?? empty({ title: STRINGS.NO_NOTES_FOUND }))}
    ${shortList(
      {
        id: 'tenantDetNotesHistory',
        rows: known.notes,
        idOf: ({ details }) => details,
        row: (note) => noteRow(note, scene.now, isUnsent),
      },
      scene,
    )}`;
}

function noteRow(note: Note, now: number, isUnsent: boolean): TemplateResult {
  const { createdBy, dateCreated, details, isPending } = note;
  return html`<li>
    <details class="note">
      <summary>
        <span class="row-what">
          <span class="row-title">${createdBy}</span>
          <span class="text">${details}</span>
          ${isPending && isUnsent ? badge(WAITING) : nothing}
        </span>
        <span class="row-when">${recency(dateCreated, now)}</span>
      </summary>
    </details>
  </li>`;
}

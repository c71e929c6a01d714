/** Who and what was involved, each with a form of its own. */
import { html, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { confirm } from '../../../core/strings/alerts.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { tap } from '../../../kit/controls/binding.ts';
import { say } from '../../../kit/news.ts';
import { transition } from '../../../kit/pages.ts';
import { icon } from '../../../kit/views/icons.ts';
import type { EntryKind } from '../../entries/kinds.ts';
import type { Entry } from '../../incident.ts';
import { removeEntry } from '../changes.ts';
import type { Editor, Scene } from '../section.ts';

const YES = 2;

export const entriesSection = (kind: EntryKind) => {
  const { list, heading, name, rows, idName } = kind;

  return ({ draftKey, save }: Editor) => {
    async function remove(id: string): Promise<void> {
      if ((await confirm(kind.askDelete, STRINGS.CANCEL_YES_BUTTONS)) !== YES) return;
      await save(removeEntry(kind, id));
      say(`${name} deleted`);
    }

    return ({ record: incident }: Scene) => {
      const entries = incident[list];
      if (!entries) return nothing;
      const open = (entry?: Entry) =>
        transition(kind.page, { incident, draftKey, ...(entry && { entry }) });

      function row(entry: Entry) {
        const id = entry[idName] ?? '';
        const called = kind.nameOf(entry);
        return html`<li class="row">
          <span class="row-what"><span class="row-title">${called}</span></span>
          <button class="plain" @click=${tap(() => remove(id))}>
            ${icon('trash', `Delete ${called}`)}
          </button>
          <button class="plain" @click=${tap(() => open(entry))}>
            ${icon('edit', `Edit ${called}`)}
          </button>
        </li>`;
      }

      return html`<details id="liInc${heading}">
        <summary>
          <h3>${heading}</h3>
          <span class="count">${entries.length || nothing}</span>
        </summary>
        <div class="fields">
          ${
            entries.length > 0
              ? html`<ul class="rows" id=${rows}>
                  ${repeat(entries, (entry) => entry[idName], row)}
                </ul>`
              : nothing
          }
          <button id="btnAddNew${name}Inc" @click=${tap(() => open())}>Add ${name}</button>
        </div>
      </details>`;
    };
  };
};

/** The lists of persons, items and autos that were involved. Each entry has a form of its own. */
import { html, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { touchesKind } from '../../../core/queue/touched-parts.ts';
import { agreesToLose } from '../../../kit/dialogs.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { tap } from '../../../kit/controls/binding.ts';
import { discardDraft } from '../../../kit/drafts.ts';
import { say } from '../../../kit/news.ts';
import { transition } from '../../../kit/pages.ts';
import { icon } from '../../../kit/views/icons.ts';
import { badge } from '../../../kit/views/rows.ts';
import { refusedRows } from '../../../records/refused-rows.ts';
import { refusalBadge } from '../../../records/unsent.ts';
import type { EntryKind } from '../../entries/kinds.ts';
import { draftOf, lastingId, ifPending } from '../../entries/placeholders.ts';
import type { Entry } from '../../incident.ts';
import { removeEntry } from '../changes.ts';
import { typeOf, type Editor, type Props } from '../section.ts';

export const entriesSection = (kind: EntryKind) => {
  const { list, shownBy, heading, name, part, rows, idName } = kind;

  return ({ draftKey, save }: Editor) => {
    let entries: readonly Entry[] | undefined;

    async function remove(shown: Entry): Promise<void> {
      if (!(await agreesToLose(kind.askDelete, STRINGS.CANCEL_YES_BUTTONS))) return;
      // Meanwhile the server may have given it an id, or a colleague may have deleted it.
      const id = lastingId(idName, shown);
      const entry =
        entries?.find((one) => lastingId(idName, one) === id) ?? ifPending(idName, shown);
      if (entry) await save(removeEntry(kind, entry));
      await discardDraft(draftOf(kind, draftKey, id));
      say(`${name} deleted`);
    }

    return (props: Props) => {
      const { record: incident, refused } = props;
      // The server may leave out a list that is empty.
      entries = incident[list] ?? (typeOf(props)?.[shownBy] ? [] : undefined);
      if (!entries) return nothing;
      const refusedChanges = refused.filter(({ write }) => touchesKind(part, write));
      const open = (entry?: Entry) =>
        transition(kind.page, { incident, draftKey, ...(entry && { entry }) });

      function row(entry: Entry) {
        const entryName = kind.nameOf(entry);
        return html`<li class="row">
          <span class="row-what"><span class="row-title">${entryName}</span></span>
          <span>
            <button class="plain" @click=${tap(() => remove(entry))}>
              ${icon('trash', `Delete ${entryName}`)}
            </button>
            <button class="plain" @click=${tap(() => open(entry))}>
              ${icon('edit', `Edit ${entryName}`)}
            </button>
          </span>
        </li>`;
      }

      return html`<details id="liInc${heading}">
        <summary>
          <h2>${heading}</h2>
          <span class="count">${entries.length || nothing}</span>
          ${refusedChanges.length > 0 ? badge(refusalBadge(refusedChanges)) : nothing}
        </summary>
        <div class="fields">
          ${
            entries.length > 0
              ? html`<ul class="rows" id=${rows}>
                  ${repeat(entries, (entry) => lastingId(idName, entry), row)}
                </ul>`
              : nothing
          }
          ${refusedRows(refusedChanges)}
          <button id="btnAddNew${name}Inc" @click=${tap(() => open())}>Add ${name}</button>
        </div>
      </details>`;
    };
  };
};

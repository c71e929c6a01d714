/** The form of a search, which asks step by step. */
import { html, nothing } from 'lit-html';
import { getPMO } from '../../core/session/session.ts';
import { NO_CHOICE } from '../../core/text/decode.ts';
import { tap } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { textField, tick } from '../../kit/controls/fields.ts';
import { loading, progress } from '../../kit/views/states.ts';
import { offeredFor, type Listed, type Search } from './search.ts';

const DOWNLOADING = 'Downloading equipment records for the building';

export function searchForm(search: Search, buildings: unknown) {
  const { code, isHere, isReady, download, outcome } = search;
  const { done = 0, total = 0 } = download ?? {};
  /** For the Search key of the keyboard. */
  function submit(event: Event): void {
    event.preventDefault();
    document.getElementById('btnSearchEq')?.click();
  }
  return html`<form class="card fields" @submit=${submit}>
    ${
      code
        ? html`<p>Find the equipment that this code belongs to: <strong>${code}</strong></p>`
        : nothing
    }
    ${buildings} ${isHere ? select(search, 'categoryId', 'ddCategoryEq', 'CATEGORY') : nothing}
    ${
      isHere && search.isSettled('categoryId')
        ? select(search, 'status', 'ddStatusEq', 'STATUS')
        : nothing
    }
    ${isReady ? details(search) : nothing}
    ${
      download
        ? html`<div id="eqSearchDiv">
            ${total > 0 ? progress(DOWNLOADING, done, total) : loading(DOWNLOADING)}
          </div>`
        : nothing
    }
    ${
      outcome
        ? html`<p id="equipmentSearchErrorMessage" class="lines" role="status">${outcome}</p>`
        : nothing
    }
  </form>`;
}

function select(search: Search, name: Listed, id: string, label: string) {
  const offered = offeredFor(name);
  if (offered.length === 0) return nothing;
  const rows = [NO_CHOICE, ...offered];
  return choice({
    id,
    label,
    rows,
    chosen: rows.find((row) => row.id === search.criteria[name]),
    choose: (row) => search.enter({ [name]: row.id }),
  });
}

function details(search: Search) {
  const { text, assetTag, isCritical } = search.criteria;
  return [
    textField({
      id: 'txtNameEq',
      label: 'NAME, MAKE OR MODEL',
      value: text,
      change: (typed) => search.enter({ text: typed }),
      keyboard: 'search',
      placeholder: 'Accepts partial values',
    }),
    textField({
      id: 'txtAssetEq',
      label: 'ASSET TAG (OPTIONAL)',
      value: assetTag,
      change: (typed) => search.enter({ assetTag: typed }),
      keyboard: 'search',
    }),
    tick({
      id: 'chkCriticalEquipment',
      label: 'CRITICAL',
      isTicked: isCritical,
      change: (isNow) => search.enter({ isCritical: isNow }),
    }),
  ];
}

export function searchActions(search: Search) {
  return [
    getPMO().isEquipmentAddAllowed
      ? html`<button id="btnNewEqRecord" @click=${tap(() => search.add())}>Add Equipment</button>`
      : nothing,
    search.isReady
      ? html`<button id="btnSearchEq" class="main" @click=${tap(() => search.search())}>
          Search
        </button>`
      : nothing,
  ];
}

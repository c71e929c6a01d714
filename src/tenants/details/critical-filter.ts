/** The filter that shows all rows of a list, or only the critical ones. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { tap } from '../../kit/controls/binding.ts';
import { tick } from '../../kit/controls/fields.ts';
import type { Props, View } from './props.ts';

type Filter = 'showAllWO' | 'showAllCOI' | 'showAllLeases';

/** Not shown for an empty list. */
export function criticalFilter(
  id: string,
  filter: Filter,
  rows: readonly unknown[],
  { view, changeView }: Props,
): TemplateResult | typeof nothing {
  if (rows.length === 0) return nothing;
  return html`<div class="choices">
    ${tick({
      id,
      label: 'Critical',
      isTicked: !view[filter],
      change: (isOn) => changeView({ [filter]: !isOn, most: {} }),
    })}
  </div>`;
}

/** If no row is critical: a button that shows all, with their number. */
export function showAllButton(
  filter: Filter,
  rows: readonly { readonly alert: boolean }[],
  { view, changeView }: Props,
): TemplateResult | typeof nothing {
  if (view[filter] || rows.length === 0 || rows.some(({ alert }) => alert)) return nothing;
  return html`<button @click=${tap(() => changeView({ [filter]: true, most: {} }))}>
    Show All (${rows.length})
  </button>`;
}

export function filteredRows<T extends { readonly alert: boolean }>(
  rows: readonly T[],
  filter: Filter,
  view: View,
): readonly T[] {
  return view[filter] ? rows : rows.filter(({ alert }) => alert);
}

/** Shows all of a list, or only what is critical in it. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { tap } from '../../kit/controls/binding.ts';
import { tick } from '../../kit/controls/fields.ts';
import type { Props, View } from './props.ts';

type Filter = 'showAllWO' | 'showAllCOI' | 'showAllLeases';

/** Only where there is something to choose from. */
export function criticalFilter(
  id: string,
  filter: Filter,
  rows: readonly unknown[],
  { view, look }: Props,
): TemplateResult | typeof nothing {
  if (rows.length === 0) return nothing;
  return html`<div class="choices">
    ${tick({
      id,
      label: 'Critical',
      isTicked: !view[filter],
      change: (isOn) => look({ [filter]: !isOn, most: {} }),
    })}
  </div>`;
}

/** Where nothing is critical: how much there is without the filter, and the way there. */
export function unfiltered(
  filter: Filter,
  rows: readonly { readonly alert: boolean }[],
  { view, look }: Props,
): TemplateResult | typeof nothing {
  if (view[filter] || rows.length === 0 || rows.some(({ alert }) => alert)) return nothing;
  return html`<button @click=${tap(() => look({ [filter]: true, most: {} }))}>
    Show All (${rows.length})
  </button>`;
}

export function wanted<T extends { readonly alert: boolean }>(
  rows: readonly T[],
  filter: Filter,
  view: View,
): readonly T[] {
  return view[filter] ? rows : rows.filter(({ alert }) => alert);
}

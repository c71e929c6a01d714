/** The fields for the type of issue: a category, if there are any, and the type. */
import { nothing } from 'lit-html';
import type { IssueType } from '../buildings/building.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { NO_CHOICE, type Named } from '../core/text/decode.ts';
import { choice } from '../kit/controls/choice.ts';

export type Type = Pick<IssueType, 'id' | 'name' | 'category' | 'categoryId' | 'showCategory'>;

interface Ids {
  readonly category: string;
  readonly type: string;
}

interface Chosen {
  /** The id of the category; if a type is chosen, that of the type's. */
  readonly category: string | null | undefined;
  readonly type: Type | undefined;
  readonly chooseCategory: (id: string) => unknown;
  readonly chooseType: (id: string) => unknown;
}

export function issueTypeChoices(ids: Ids, types: readonly Type[], chosen: Chosen) {
  const { category, type, chooseCategory, chooseType } = chosen;
  const categories = categoriesOf(types);
  const isKnown = categories.some(({ id }) => id === category);
  const rows = isKnown ? types.filter(({ categoryId }) => categoryId === category) : types;
  return [
    categories.length > 0
      ? choice({
          id: ids.category,
          label: STRINGS.ISSUE_CATEGORY,
          rows: [NO_CHOICE, ...categories],
          chosen: categories.find(({ id }) => id === category),
          choose: ({ id }) => chooseCategory(id),
        })
      : nothing,
    choice<Named & { readonly category?: string }>({
      id: ids.type,
      label: STRINGS.ISSUE_TYPE,
      rows: [NO_CHOICE, ...rows],
      chosen: type,
      groupOf: ({ category = '' }) => category,
      choose: ({ id }) => chooseType(id),
      isRequired: true,
    }),
  ];
}

/** Each once, in the building's order. Some types have no category. */
function categoriesOf(types: readonly Type[]): readonly Named[] {
  const shown = types.filter(({ showCategory, category }) => showCategory && category);
  return [...new Map(shown.map(({ categoryId, category }) => [categoryId, category]))].map(
    ([id, name]) => ({ id, name }),
  );
}

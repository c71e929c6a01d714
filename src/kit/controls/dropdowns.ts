/** Drop-downs that know the rows behind their options and give them back. */
import { text, type Fields } from '../../core/text/decode.ts';
import { getDOM } from './binding.ts';

/** The value of a group's header. */
const NO_CHOICE = -1;
const alphabet = new Intl.Collator(undefined, { sensitivity: 'accent' });

export interface Dropdown<Row extends object> {
  readonly src: string | HTMLSelectElement;
  readonly elements: readonly (Row | null | undefined)[];
  /** The field that gives an option's value: `id`. */
  readonly idField?: keyof Row & string;
  /** The field that gives its text: `name`. */
  readonly labelField?: keyof Row & string;
  /** Preselects the row with this id, or with this `defaultId`. Of several the last; without any the first row. */
  readonly defaultValue?: unknown;
  readonly defaultValByText?: string | undefined;
  /** With false the number 5 and the text "5" are the same. */
  readonly strictCompare?: boolean;
  /** Sorts by text; the first row stays first. */
  readonly alphaSort?: boolean;
  /** The field that names a row's group; rows without one are left out. */
  readonly groupBy?: keyof Row & string;
  /** Writes group names between dashes. */
  readonly autoPrefix?: boolean;
  /** Groups whose rows stand without a header. */
  readonly hideCategories?: readonly string[];
  readonly topCategory?: string;
  /** Sorts the rows of each group by text. */
  readonly sortSubcategories?: boolean;
}

type Preselection = Pick<
  Dropdown<Record<string, unknown>>,
  'idField' | 'labelField' | 'defaultValue' | 'defaultValByText' | 'strictCompare'
>;

interface Filled {
  readonly idField: string;
  /** Row i is behind option i; behind a group's header there is none. */
  readonly rows: readonly (Fields | undefined)[];
}

const filled = new WeakMap<HTMLSelectElement, Filled>();

export function populateDropdown<Row extends object>(dropdown: Dropdown<Row>): void {
  const { idField, labelField } = { idField: 'id', labelField: 'name', ...dropdown };
  const select = getDOM(dropdown.src, HTMLSelectElement);
  const byText = getStringSortPredicate(labelField);
  let rows = dropdown.elements.filter((row) => row != null) as unknown as readonly Fields[];
  if (dropdown.alphaSort) rows = [...rows.slice(0, 1), ...rows.slice(1).toSorted(byText)];

  const behind: (Fields | undefined)[] = [];
  const optionOf = (row: Fields): HTMLOptionElement => {
    behind.push(row);
    return new Option(text(row[labelField]), text(row[idField]));
  };
  const optionsOf = ([name, members]: [string, Fields[]]): HTMLElement[] => {
    const sorted = dropdown.sortSubcategories ? members.toSorted(byText) : members;
    if (dropdown.hideCategories?.includes(name)) return sorted.map(optionOf);
    if (behind.length === 0) {
      // Shown until something is chosen, the first header is an option like the others.
      behind.push(undefined);
      return [new Option(name, String(NO_CHOICE)), ...sorted.map(optionOf)];
    }
    const header = document.createElement('optgroup');
    header.label = name;
    header.append(...sorted.map(optionOf));
    return [header];
  };
  const { groupBy } = dropdown;
  select.replaceChildren(
    ...(groupBy ? [...group(rows, groupBy, dropdown)].flatMap(optionsOf) : rows.map(optionOf)),
  );
  filled.set(select, { idField, rows: behind });
  select.selectedIndex = Math.max(behind.findLastIndex(isDefault(dropdown)), 0);
}

/** The id of the chosen row, of its own type; -1 for a group's header, undefined without any row. */
export function getDropdownVal(src: string | HTMLSelectElement): unknown {
  const select = getDOM(src, HTMLSelectElement);
  const behind = filled.get(select);
  if (!behind || select.selectedIndex < 0) return undefined;
  const row = behind.rows[select.selectedIndex];
  return row ? row[behind.idField] : NO_CHOICE;
}

/** The chosen row itself; undefined for a group's header. */
export function getDropdownObject<Row extends object>(
  src: string | HTMLSelectElement,
): Row | undefined {
  const select = getDOM(src, HTMLSelectElement);
  return filled.get(select)?.rows[select.selectedIndex] as Row | undefined;
}

/** Chooses the first row with this id, number or text; without one the choice stays. */
export function setDropdownVal(src: string | HTMLSelectElement, value: unknown): void {
  const select = getDOM(src, HTMLSelectElement);
  const index = [...select.options].findIndex((option) => option.value === text(value));
  if (index >= 0) select.selectedIndex = index;
}

/** Orders rows by the text of a field, whatever its case. */
export function getStringSortPredicate<Field extends string>(field: Field) {
  type Row = { readonly [Name in Field]?: unknown };
  return (a: Row, b: Row): number => alphabet.compare(text(a[field]), text(b[field]));
}

/** The rows by the names of their groups: the top one first, then as they appear. */
function group(
  rows: readonly Fields[],
  field: string,
  { autoPrefix, topCategory }: Pick<Dropdown<object>, 'autoPrefix' | 'topCategory'>,
): Map<string, Fields[]> {
  const groups = new Map<string, Fields[]>(topCategory ? [[topCategory, []]] : []);
  for (const row of rows) {
    const name = text(row[field]);
    if (!name) continue;
    const header = autoPrefix && !name.includes('--') ? `-- ${name} --` : name;
    const members = groups.get(header);
    if (members) members.push(row);
    else groups.set(header, [row]);
  }
  return groups;
}

function isDefault({
  idField = 'id',
  labelField = 'name',
  defaultValue,
  defaultValByText,
  strictCompare = true,
}: Preselection): (row: Fields | undefined) => boolean {
  const isWanted = (value: unknown) =>
    strictCompare ? value === defaultValue : text(value) === text(defaultValue);
  return (row) =>
    row !== undefined &&
    ((Boolean(defaultValue) && (isWanted(row[idField]) || isWanted(row.defaultId))) ||
      (Boolean(defaultValByText) && row[labelField] === defaultValByText));
}

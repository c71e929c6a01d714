/**
 * The filters above a list. A module names them in order, and each offers only what matches the choices
 * before it. A filter with nothing to choose is left out.
 *
 *     const filters = { building: () => buildingFilter('ddBuilding'), floor: ({ building }) => … };
 *     const { fields, ...source } = await filtered({ filters, source: (chosen) => … , … }, signal);
 */
import { hasCallsInstant } from '../../core/queue/queue.ts';
import { getIsOnline, onOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { nalert } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import type { Named } from '../../core/text/decode.ts';
import { choice } from '../../kit/controls/choice.ts';
import type { Watched } from '../watch.ts';
import type { Hint, HintProps, Renew } from './list.ts';

export interface FilterRow extends Named {
  /** The heading above it. */
  readonly category?: string;
}

export interface Filter {
  /** The id of its element. */
  readonly id: string;
  readonly label: string;
  /** The row for no choice has the id '0'. */
  readonly rows: readonly FilterRow[];
  /** The id of the row that means all; by default the first one, '' if no row does. */
  readonly allId?: string;
  /** Whether its choice stays when a filter before it changes. */
  readonly isIndependent?: boolean;
}

/** The chosen rows that narrow the list. */
export type Chosen<Name extends string> = Readonly<Partial<Record<Name, FilterRow>>>;
export type Ids<Name extends string> = Readonly<Partial<Record<Name, string>>>;
export type Filters<Name extends string> = Readonly<
  Partial<Record<Name, (chosen: Chosen<Name>) => Filter | Promise<Filter>>>
>;

/** Where the rows of a list come from. */
export interface Source<Row> {
  readonly rows: Watched<readonly Row[] | undefined>;
  /** Fetches them if that is due, or in any case if the user has asked for it. */
  readonly renew: (isAskedFor?: boolean) => Promise<unknown>;
  /** Whether only the server can look them up. */
  readonly needsNetwork?: boolean;
}

interface FilteredList<Name extends string, Row> {
  readonly filters: Filters<Name>;
  /** The choices that were stored. */
  readonly ids: Ids<Name>;
  readonly keep: (changes: Ids<Name>) => unknown;
  /** `isNarrowed`: whether any filter is set. */
  readonly source: (chosen: Chosen<Name>, isNarrowed: boolean) => Source<Row>;
}

interface Field<Name> extends Filter {
  readonly name: Name;
  readonly row: FilterRow;
}

interface Offer<Name extends string> {
  readonly ids: Ids<Name>;
  readonly fields: readonly Field<Name>[];
  readonly chosen: Chosen<Name>;
}

/** Returns what `showList` needs for a list with filters, and the filters' `fields`. */
export async function filtered<Name extends string, Row>(
  list: FilteredList<Name, Row>,
  signal: AbortSignal,
) {
  let offer = await offered(list.filters, list.ids);
  /** The latest choices, also while it isn't known yet whether they can be looked up. */
  let wanted = offer.ids;
  let source = sourceOf(offer);
  let latest = 0;
  /** If the filters leave no rows: how many there are without filters; undefined if that isn't known. */
  let hidden: number | undefined;

  function sourceOf(of: Offer<Name>): Source<Row> {
    return list.source(of.chosen, isNarrowed(of));
  }

  function choose(field: Field<Name>, { id }: FilterRow): Promise<boolean> {
    const below = offer.fields.slice(offer.fields.indexOf(field) + 1);
    const reset = below
      .filter(({ isIndependent }) => !isIndependent)
      .map(({ name }) => [name, '0']);
    return apply({ ...(Object.fromEntries(reset) as Ids<Name>), [field.name]: id });
  }

  /** True once the list has these choices; false if it can't be looked up, or the user has chosen again. */
  async function apply(ids: Ids<Name>): Promise<boolean> {
    const turn = (latest += 1);
    wanted = { ...wanted, ...ids };
    const next = await offered(list.filters, wanted);
    const fault = sourceOf(next).needsNetwork ? await whyNotNow() : undefined;
    // Of several choices the last one counts.
    if (turn !== latest) return false;
    if (fault) {
      wanted = offer.ids;
      if (!signal.aborted) void nalert(fault);
      return false;
    }
    offer = next;
    source = sourceOf(offer);
    await list.keep(wanted);
    return true;
  }

  // Without a network a list may have other rows than with one.
  onOnline(() => (source = sourceOf(offer)), signal);

  return {
    rows: {
      get keys() {
        return source.rows.keys;
      },
      async read() {
        const rows = await source.rows.read();
        hidden = undefined;
        if (rows?.length === 0 && isNarrowed(offer)) {
          const all = await offered(list.filters, widest(offer));
          hidden = (await sourceOf(all).rows.read())?.length;
        }
        return rows;
      },
    } satisfies Watched<unknown>,
    renew: (isAskedFor?: boolean) => source.renew(isAskedFor),
    needsNetwork: () => source.needsNetwork ?? false,
    hint: ({ renew }: HintProps) =>
      isNarrowed(offer)
        ? removeFiltersHint(
            hidden,
            () => renew(apply(widest(offer))),
            offer.fields.filter((field) => !rowForAll(field)).map(({ row }) => row.name),
          )
        : {},
    /** `renew` is that of the list's `controls`. */
    fields: (renew: Renew) =>
      offer.fields.map((field) =>
        choice({
          id: field.id,
          label: field.label,
          isLabelHidden: true,
          rows: field.rows,
          chosen: field.rows.find(({ id }) => id === wanted[field.name]) ?? field.row,
          groupOf: ({ category = '' }) => category,
          // "3" alone wouldn't say that it is a floor.
          textOf: ({ name }) => (/^\d+$/.test(name) ? `${field.label} ${name}` : name),
          choose: (row) => renew(choose(field, row)),
        }),
      ),
  };
}

/**
 * For a list that its filters leave empty: says how many rows there are without them, and offers to remove
 * them. The choices in `kept` stay.
 */
export function removeFiltersHint(
  count: number | undefined,
  run: () => unknown,
  kept: readonly string[] = [],
): Hint {
  if (count === 0) return {};
  const found = kept.length > 0 ? ` “${kept.join(', ')}” without the other` : ' without these';
  const text = count ? `${count}${found} filters` : 'There may be some with other filters';
  return { text, action: { label: 'Remove Filters', run } };
}

const rowForAll = ({ rows, allId = rows[0]?.id }: Filter) => rows.find(({ id }) => id === allId);

/** Every filter at its row for all; one without such a row keeps its choice. */
function widest<Name extends string>({ fields }: Offer<Name>): Ids<Name> {
  const ids = fields.map((field) => [field.name, (rowForAll(field) ?? field.row).id]);
  return Object.fromEntries(ids) as Ids<Name>;
}

function isNarrowed<Name extends string>({ fields }: Offer<Name>): boolean {
  return fields.some((field) => (rowForAll(field) ?? field.row) !== field.row);
}

async function offered<Name extends string>(
  filters: Filters<Name>,
  ids: Ids<Name>,
): Promise<Offer<Name>> {
  const fields: Field<Name>[] = [];
  let chosen = {} as Chosen<Name>;
  for (const name of Object.keys(filters) as Name[]) {
    const filter = await filters[name]!(chosen);
    // The chosen row may no longer be there.
    const row = filter.rows.find(({ id }) => id === ids[name]) ?? filter.rows[0];
    if (!row) continue;
    if (row.id !== '0') chosen = { ...chosen, [name]: row };
    if (filter.rows.length > 1) fields.push({ ...filter, name, row });
  }
  return { ids, fields, chosen };
}

/** Why the server can't look up anything at the moment. */
async function whyNotNow(): Promise<string | undefined> {
  if (!(await getIsOnline())) return STRINGS.REQUIRES_NETWORK;
  const isWaiting = getPMO().syncMode === 'ON-DEMAND' && (await hasCallsInstant());
  return isWaiting ? STRINGS.FILTER_UNAVAILABLE : undefined;
}

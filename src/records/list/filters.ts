/**
 * The fields above a list by which the user says what they want to see. A module names them in their
 * order, and each offers what there is under those before it. A field with nothing to choose is left out.
 *
 *     const filters = { building: () => buildingFilter('ddBuilding'), floor: ({ building }) => … };
 *     const { fields, ...source } = await filtered({ filters, source: (chosen) => … , … }, signal);
 */
import { hasCallsInstant } from '../../core/queue/queue.ts';
import { getIsOnline, onOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { nalert } from '../../core/strings/alerts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import type { Named } from '../../core/text/decode.ts';
import { choice } from '../../kit/controls/choice.ts';
import type { Watched } from '../watch.ts';
import type { Hint } from './list.ts';

export interface FilterRow extends Named {
  /** The heading that it stands under. */
  readonly category?: string;
}

export interface Filter {
  /** Of its element. */
  readonly id: string;
  readonly label: string;
  /** The one that holds while nothing is chosen has the id '0'. */
  readonly rows: readonly FilterRow[];
  /** The id of the row that stands for all: the first one where nothing is said, '' where none does. */
  readonly allId?: string;
  /** What is chosen here stays when a field before it changes. */
  readonly isIndependent?: boolean;
}

/** The rows that narrow the list. */
export type Chosen<Name extends string> = Readonly<Partial<Record<Name, FilterRow>>>;
export type Ids<Name extends string> = Readonly<Partial<Record<Name, string>>>;
export type Filters<Name extends string> = Readonly<
  Partial<Record<Name, (chosen: Chosen<Name>) => Filter | Promise<Filter>>>
>;

/** Where the rows of a list come from. */
export interface Source<Row> {
  readonly rows: Watched<readonly Row[] | undefined>;
  /** Fetches it anew where that is due, or at any rate when the user has asked for it. */
  readonly renew: (isAskedFor?: boolean) => Promise<unknown>;
  /** Whether only the server has it. */
  readonly needsNetwork?: boolean;
}

interface FilteredList<Name extends string, Row> {
  readonly filters: Filters<Name>;
  /** What was chosen before. */
  readonly ids: Ids<Name>;
  readonly keep: (changes: Ids<Name>) => unknown;
  /** `isNarrowed` when the user wants less than all. */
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

/** What `showList` needs of such a list, and its fields. */
export async function filtered<Name extends string, Row>(
  list: FilteredList<Name, Row>,
  signal: AbortSignal,
) {
  let offer = await offered(list.filters, list.ids);
  /** What was tapped last, while the rest of it is being read. */
  let wanted = offer.ids;
  let source = sourceOf(offer);
  let latest = 0;
  /** How many rows there are without filters, where they leave none; undefined while nobody knows. */
  let hidden: number | undefined;

  function sourceOf(of: Offer<Name>): Source<Row> {
    return list.source(of.chosen, isNarrowed(of));
  }

  function choose(field: Field<Name>, { id }: FilterRow): Promise<boolean> {
    const below = offer.fields.slice(offer.fields.indexOf(field) + 1);
    const reset = below
      .filter(({ isIndependent }) => !isIndependent)
      .map(({ name }) => [name, '0']);
    return turnTo({ ...(Object.fromEntries(reset) as Ids<Name>), [field.name]: id });
  }

  /** Answers whether the list is another one now. */
  async function turnTo(ids: Ids<Name>): Promise<boolean> {
    const turn = (latest += 1);
    wanted = { ...wanted, ...ids };
    const next = await offered(list.filters, wanted);
    const fault = sourceOf(next).needsNetwork ? await whyNotNow() : undefined;
    // Of several choices the last one counts.
    if (turn !== latest) return false;
    if (fault) {
      wanted = offer.ids;
      void nalert(fault);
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
    hint: (_: number, redraw: () => void, renew: () => Promise<void>) =>
      isNarrowed(offer)
        ? removeFiltersHint(
            hidden,
            async () => ((await turnTo(widest(offer))) ? renew() : redraw()),
            offer.fields.filter((field) => !rowForAll(field)).map(({ row }) => row.name),
          )
        : {},
    /** With what `controls` of a list are given. */
    fields: (redraw: () => void, renew: () => Promise<void>) =>
      offer.fields.map((field) =>
        choice({
          id: field.id,
          label: field.label,
          isPlain: true,
          rows: field.rows,
          chosen: field.row,
          groupOf: ({ category = '' }) => category,
          // A number alone tells nobody what it counts.
          textOf: ({ name }) => (/^\d+$/.test(name) ? `${field.label} ${name}` : name),
          choose: async (row) => ((await choose(field, row)) ? renew() : redraw()),
        }),
      ),
  };
}

/**
 * For a list that filters leave empty: so many rows there are without them, and the way there. What is `kept`
 * stays chosen.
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

/** Each field at the row that stands for all; where none does, the choice stays. */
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
    // What was chosen may be gone.
    const row = filter.rows.find(({ id }) => id === ids[name]) ?? filter.rows[0];
    if (!row) continue;
    if (row.id !== '0') chosen = { ...chosen, [name]: row };
    if (filter.rows.length > 1) fields.push({ ...filter, name, row });
  }
  return { ids, fields, chosen };
}

/** Why the server can't look for anything else at the moment. */
async function whyNotNow(): Promise<string | undefined> {
  if (!(await getIsOnline())) return STRINGS.REQUIRES_NETWORK;
  const isWaiting = getPMO().syncMode === 'ON-DEMAND' && (await hasCallsInstant());
  return isWaiting ? STRINGS.FILTER_UNAVAILABLE : undefined;
}

/** What the chosen buildings offer for a broadcast: groups, templates, and the telephone service. */
import { readBroadcasting, type Template } from '../../buildings/broadcasting.ts';
import {
  getBuildingTag,
  getPartialBuildingList,
  getSummaryTag,
} from '../../buildings/buildings.ts';
import type { Named } from '../../core/text/decode.ts';
import { sayWhile } from '../../kit/news.ts';
import { watch, type Watched } from '../../records/watch.ts';

export interface Offer {
  readonly groups: readonly Named[];
  readonly templates: readonly Template[];
  /** Whether all chosen buildings have the telephone service. */
  readonly hasTelephone: boolean;
  /** How many of the chosen buildings are not on the phone. */
  readonly missing: number;
}

/** Follows what the chosen buildings offer, until the signal ends. Only the latest choice counts. */
export function followOffers(changed: () => void, signal: AbortSignal) {
  let choice = new AbortController();
  let reading: Promise<void> | undefined;
  let current: Offer | undefined;
  let chosen: readonly string[] = [];
  return {
    /** Undefined while it is being read. */
    get current() {
      return current;
    },
    choose(buildingIds: readonly string[]): void {
      choice.abort();
      choice = new AbortController();
      current = undefined;
      chosen = buildingIds;
      const here = AbortSignal.any([signal, choice.signal]);
      const show = (offer: Offer) => {
        current = offer;
        changed();
      };
      reading = sayWhile(
        'Looking through your buildings',
        watch(offerOf(buildingIds, here), show, here),
      );
    },
    /** Resolves once the offer is there, even if the user has left the page: their message is still sent. */
    async read(): Promise<void> {
      await reading;
      current ??= await offerOf(chosen).read();
    },
  };
}

/** Reading hundreds of buildings takes a while, so it stops when the signal ends. */
function offerOf(ids: readonly string[], signal?: AbortSignal): Watched<Offer> {
  async function read(): Promise<Offer> {
    const buildings = await getPartialBuildingList('names');
    const names = new Map(buildings.map((one) => [one.buildingId, one.buildingName]));
    const [groups, templates] = [collect<Named>(), collect<Template>()];
    let [missing, called] = [0, 0];
    for await (const [id, broadcasting] of readBroadcasting(ids)) {
      if (signal?.aborted) break;
      const name = names.get(id) ?? id;
      groups.add(broadcasting?.groups ?? [], name);
      templates.add(broadcasting?.templates ?? [], name);
      if (!broadcasting) missing += 1;
      if (broadcasting?.hasTelephone) called += 1;
    }
    const hasTelephone = called > 0 && called === ids.length;
    return { groups: groups.rows(), templates: templates.rows(), hasTelephone, missing };
  }
  return { keys: [getSummaryTag('names'), ...ids.map((id) => getBuildingTag(id))], read };
}

/**
 * Collects rows of several buildings. Equal rows count once; others of the same name get their building's
 * name.
 */
function collect<Row extends { readonly name: string }>() {
  const found = new Map<string, { readonly row: Row; readonly owners: string[] }>();
  return {
    add(rows: readonly Row[], owner: string): void {
      for (const row of rows) {
        const content = JSON.stringify(row);
        const known = found.get(content);
        if (known) known.owners.push(owner);
        else found.set(content, { row, owners: [owner] });
      }
    },
    rows(): Row[] {
      const all = [...found.values()];
      const namesakes = Map.groupBy(all, ({ row }) => row.name);
      return all.map(({ row, owners: [first, ...others] }) => {
        if (namesakes.get(row.name)!.length === 1) return row;
        const more = others.length > 0 ? ` and ${others.length} more` : '';
        return { ...row, name: `${row.name} (${first}${more})` };
      });
    },
  };
}

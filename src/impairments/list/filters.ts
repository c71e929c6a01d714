/** Which impairments the user wants to see. */
import type { Summary } from '../../buildings/buildings.ts';
import type { Session } from '../../core/session/session.ts';
import type { Named } from '../../core/text/decode.ts';
import type { ImpairmentRow } from '../impairment.ts';
import { typesOf, type ImpairmentTypes } from '../types.ts';

/** A status, and ids; '0' for all. */
export interface Chosen {
  readonly status: string;
  readonly building: string;
  readonly assignee: string;
  readonly type: string;
}

export function matches(row: ImpairmentRow, { status, building, assignee, type }: Chosen): boolean {
  const is = (wanted: string, id: string) => wanted === '0' || wanted === id;
  return (
    row.status === status &&
    is(building, row.site) &&
    is(assignee, row.assignToId) &&
    is(type, row.impairmentTypeId)
  );
}

export interface KnownHere {
  readonly buildings: readonly Summary<'namesForImpairments'>[];
  readonly assignees: readonly Summary<'assignees'>[];
  readonly types: ImpairmentTypes | undefined;
  readonly session: Session;
}

type Offers = Readonly<Record<keyof Chosen, readonly Named[]>>;

/** What there is to choose from: another building has other people and other types. */
export function offersFor(
  building: string,
  { buildings, assignees, types, session }: KnownHere,
): Offers {
  const here = assignees.find(({ buildingId }) => buildingId === building)?.assignees ?? [];
  const all = types?.types ?? [];
  return {
    status: session.impairmentStatuses.map(({ id }) => ({ id, name: id })),
    building: [
      { id: '0', name: '-- All buildings --' },
      ...buildings
        .filter(({ hasImpairmentModule }) => hasImpairmentModule)
        .map(({ buildingId: id, buildingName: name }) => ({ id, name })),
    ],
    assignee: [
      { id: session.lprty, name: '-- Assigned to me --' },
      { id: '0', name: '-- All assignees --' },
      ...here.filter(({ id }) => id !== session.lprty && Number(id) > 0),
    ],
    type: [
      { id: '0', name: '-- All types --' },
      ...(building === '0' || !types ? all : typesOf(types, building)),
    ],
  };
}

/** What is wanted as far as it is offered; the first row stands for the rest. */
export function chosenIn(offers: Offers, wanted: Chosen): Chosen {
  const pick = (name: keyof Chosen) =>
    (offers[name].find(({ id }) => id === wanted[name]) ?? offers[name][0])?.id ?? '';
  return {
    status: pick('status'),
    building: pick('building'),
    assignee: pick('assignee'),
    type: pick('type'),
  };
}

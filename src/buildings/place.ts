/** How a place within a building is written everywhere, in the order of the way there. */
import { getPMO } from '../core/session/session.ts';

interface Within {
  readonly floor?: string;
  readonly suite?: string;
  readonly location?: string;
}

/** Such as Floor 3, Suite 300, Kitchen. */
export function sayPlace({ floor = '', suite = '', location = '' }: Within): string {
  return [sayFloor(floor), numbered('Suite', suite), location].filter(Boolean).join(', ');
}

export const sayFloor = (floor: string) => numbered(getPMO().referToFloorAs, floor);

/** A number alone tells nobody what it counts. */
const numbered = (noun: string, name: string) => (/^\d+$/.test(name) ? `${noun} ${name}` : name);

/** How a building's address, and a place within it, are written everywhere: in the order of the way there. */
import { getPMO } from '../core/session/session.ts';
import type { Building } from './building.ts';

interface Within {
  readonly floor?: string;
  readonly suite?: string;
  readonly location?: string;
}

/** Such as Floor 3, Suite 300, Kitchen. */
export function sayPlace({ floor = '', suite = '', location = '' }: Within): string {
  return [sayFloor(floor), numbered('Suite', suite), location].filter(Boolean).join(', ');
}

/** In lines; '' while the building isn't on the device. */
export function sayAddress(building: Building | undefined): string {
  if (!building) return '';
  const { street, city, state, zip } = building.buildingAddress;
  return [street, [city, state, zip].filter(Boolean).join(' ')].filter(Boolean).join('\n');
}

export const sayFloor = (floor: string) => numbered(getPMO().referToFloorAs, floor);

/** A number alone tells nobody what it counts. */
const numbered = (noun: string, name: string) => (/^\d+$/.test(name) ? `${noun} ${name}` : name);

/** How addresses and places within a building are written, everywhere the same. */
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

/** In several lines; '' if the building is not on the device. */
export function sayAddress(building: Building | undefined): string {
  if (!building) return '';
  const { street, city, state, zip } = building.buildingAddress;
  return [street, [city, state, zip].filter(Boolean).join(' ')].filter(Boolean).join('\n');
}

export const sayFloor = (floor: string) => numbered(getPMO().referToFloorAs, floor);

/** Names that are only a number get a noun: "Floor 3". */
const numbered = (noun: string, name: string) => (/^\d+$/.test(name) ? `${noun} ${name}` : name);

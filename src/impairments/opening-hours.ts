/** Asks before an impairment goes on while its building is closed. */
import { agrees } from '../core/strings/alerts.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { isInHours } from './times.ts';

/** False when the user would rather not. */
export async function confirmHours(
  hours: Parameters<typeof isInHours>[0],
  start: number,
  end: number,
): Promise<boolean> {
  if (isInHours(hours, start, end)) return true;
  return agrees(STRINGS.IMP_DURATION_BUILDING_HOURS);
}

/** Asks the user before an impairment begins or ends outside the building's opening hours. */
import { agrees } from '../kit/dialogs.ts';
import { STRINGS } from '../core/strings/strings.ts';

interface Hours {
  readonly buildingHoursEnabled: boolean;
  /** Times of day, such as 08:00, 8:00 AM or 08:00:00. */
  readonly startTime: string;
  readonly endTime: string;
}

/** False if the user decides against it. */
export async function confirmHours(
  hours: Hours | undefined,
  start: number,
  end: number,
): Promise<boolean> {
  if (isInHours(hours, start, end)) return true;
  return agrees(STRINGS.IMP_DURATION_BUILDING_HOURS);
}

/**
 * Whether the building is open both when the impairment begins and when it ends. A building whose
 * hours aren't known is taken as open.
 */
export function isInHours(hours: Hours | undefined, start: number, end: number): boolean {
  if (!hours?.buildingHoursEnabled) return true;
  const [opens, closes] = [timeOfDay(hours.startTime), timeOfDay(hours.endTime)];
  if (opens === undefined || closes === undefined) return true;
  // Counted from the day on which it begins. A working day may end after midnight.
  const from = onDay(start, 0, opens);
  const to = onDay(start, closes < opens ? 1 : 0, closes);
  return [start, end].every((at) => at >= from && at <= to);
}

/** In minutes after midnight. */
function timeOfDay(text: string): number | undefined {
  const [, hours, minutes, half] =
    /^\s*(\d{1,2}):(\d{2})(?::\d{2})?(?:\.\d+)?\s*([AP]M)?\s*$/i.exec(text) ?? [];
  if (hours === undefined || minutes === undefined) return undefined;
  const hour = half ? (Number(hours) % 12) + (/p/i.test(half) ? 12 : 0) : Number(hours);
  return hour <= 24 && Number(minutes) < 60 ? hour * 60 + Number(minutes) : undefined;
}

function onDay(at: number, days: number, minutes: number): number {
  const day = new Date(at);
  return new Date(
    day.getFullYear(),
    day.getMonth(),
    day.getDate() + days,
    Math.floor(minutes / 60),
    minutes % 60,
  ).getTime();
}

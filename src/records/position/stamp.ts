/** The user wants to say where they are. */
import { nalert } from '../../core/strings/alerts.ts';
import type { Coordinates } from '../../device/services.ts';
import { agreeToPosition } from './agreement.ts';
import { currentPosition, positionError } from './position.ts';

/** Undefined when they don't agree to it, or the device doesn't tell, which they hear. */
export async function takePosition(signal: AbortSignal): Promise<Coordinates | undefined> {
  if (!(await agreeToPosition())) return undefined;
  const now = await currentPosition(signal);
  const error = positionError();
  if (error) await nalert(error);
  return now;
}

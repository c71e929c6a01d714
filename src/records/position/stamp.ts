/** Reads the position that the user wants to stamp on a record. */
import { nalert } from '../../kit/dialogs.ts';
import type { Coordinates } from '../../device/services.ts';
import { sayNotDone } from '../../kit/news.ts';
import { seeThrough } from '../../kit/turns.ts';
import { agreeToPosition } from './agreement.ts';
import { currentPosition, positionError } from './position.ts';

/** Undefined if the user doesn't agree to it, or if the device gives no position, which they are told. */
export async function takePosition(signal: AbortSignal): Promise<Coordinates | undefined> {
  if (!(await agreeToPosition())) return undefined;
  const { result: position, hasTurned } = await seeThrough(currentPosition(signal));
  const error = positionError();
  // The form says why.
  if (error && hasTurned) sayNotDone('Position not found');
  else if (error) await nalert(error);
  return position;
}

/** Reads the position that the user wants to stamp on a record. */
import { nalert } from '../../kit/dialogs.ts';
import type { Coordinates } from '../../device/services.ts';
import { agreeToPosition } from './agreement.ts';
import { currentPosition, positionError } from './position.ts';

/** Undefined if the user doesn't agree to it, or if the device gives no position, which they are told. */
export async function takePosition(signal: AbortSignal): Promise<Coordinates | undefined> {
  if (!(await agreeToPosition())) return undefined;
  const position = await currentPosition(signal);
  const error = positionError();
  if (error) await nalert(error);
  return position;
}

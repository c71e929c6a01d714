/** How a comment is put together out of a quick reply and what was typed, and what can be wrong with it. */
import type { Building } from '../../buildings/building.ts';
import { STRINGS } from '../../core/strings/strings.ts';

/** In characters. */
export const LONGEST_COMMENT = 400;

interface Typed {
  /** '' when none is chosen. */
  readonly quickReply: string;
  readonly text: string;
}

/** The server expects the blank between the two wherever quick replies are offered. */
export function composeComment({ quickReply, text }: Typed, hasReplies: boolean): string {
  return hasReplies ? `${quickReply} ${text}` : text;
}

/** What the user has to mend first, undefined when all is well. */
export function faultIn({ quickReply, text }: Typed, isRequired: boolean): string | undefined {
  if (isRequired && !quickReply && !text.trim()) return STRINGS.ENTER_COMMENT;
  const excess = quickReply.length + text.length - LONGEST_COMMENT;
  return excess > 0 ? `${STRINGS.LONG_COMMENT}${excess} ${STRINGS.CHARACTERS}` : undefined;
}

/**
 * Whether comments can be hidden from the tenant, and whether they are by default. If the device doesn't
 * have the building, both are true.
 */
export function keepInternalOf(building: Building | undefined): Building['keepInternal'] {
  return building?.keepInternal ?? { supported: true, default: true };
}

/** What a building requires of the summary that closes a record, and what it calls it. */
import type { Building } from '../../buildings/building.ts';
import { STRINGS } from '../../core/strings/strings.ts';

/** In characters. */
export const LONGEST_SUMMARY = 400;

export function asksForComment(building: Building | undefined): boolean {
  return building?.getPromptForOptionDisp === 'Comment';
}

/** What the user has to correct in the summary, in words. */
export function summaryFault(building: Building | undefined, text: string): string | undefined {
  if (!building?.isCommentRequired || text.trim()) return undefined;
  return asksForComment(building) ? STRINGS.COMMENT_REQUIRED : STRINGS.SUMMARY_REQUIRED;
}

/** Where that is kept which the user has entered for a PM task and not yet saved. */
export function workDrafts(draftKey: string) {
  return {
    ticks: `${draftKey}_ticks`,
    entries: `${draftKey}_entries`,
    hours: `${draftKey}_hours`,
    summary: `${draftKey}_summary`,
  } as const;
}

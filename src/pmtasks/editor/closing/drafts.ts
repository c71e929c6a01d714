/** The keys of the drafts for the work on a PM task. They are kept until their input is saved. */
export function workDrafts(draftKey: string) {
  return {
    ticks: `${draftKey}_ticks`,
    entries: `${draftKey}_entries`,
    hours: `${draftKey}_hours`,
    summary: `${draftKey}_summary`,
  } as const;
}

/** The keys of the drafts for closing a work order. They are kept until it is closed. */
export function closingDrafts(draftKey: string) {
  return {
    hours: `${draftKey}_hours`,
    summary: `${draftKey}_summary`,
    form: `${draftKey}_dueForm`,
    questions: `${draftKey}_dueQuestions`,
  } as const;
}

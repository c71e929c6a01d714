/** Where that is kept which the user enters on the way to a work order's end, until it has ended. */
export function closingDrafts(draftKey: string) {
  return {
    hours: `${draftKey}_hours`,
    summary: `${draftKey}_summary`,
    form: `${draftKey}_dueForm`,
    questions: `${draftKey}_dueQuestions`,
  } as const;
}

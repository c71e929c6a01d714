/** What the user calls their changes: the change by its `fsbmt`, the kind of its record by its `subTT`. */
export const CHANGES: Readonly<Record<string, string>> = {
  acknowledgeTask: 'Acknowledgement',
  submitArrival: 'Arrival',
  submitComment: 'Comment',
  AddDocument: 'Photo',
  submitAddImplGeolocation: 'Position',
  submitStartHold: 'Hold',
  submitEndHold: 'End of hold',
  submitChangeStatus: 'Flag',
  submitSaveDetails: 'Details',
  submitForm: 'Form',
  submitUpdateForm: 'Answers',
  submitHours: 'Hours',
  submitAddLabor: 'Labor',
  submitAddMaterial: 'Material',
  submitReassignTask: 'Assignment',
  submitSendMessage: 'Message',
  submitCosts: 'Costs',
  submitAddCoding: 'Coding',
  submitDeleteCodings: 'Removed coding',
  closeTask: 'Closing',
  submitCommentandClose: 'Closing',
  submitCommentandComplete: 'Completion',
  doDeleteMessage: 'Message read',
  addTimeCardHours: 'Hours',
};

export const RECORDS: Readonly<Record<string, string>> = {
  UpdateWO: 'work order',
  NewWO: 'work order',
  submitCosts: 'work order',
};

/** What the screens of preventive maintenance say. */
export const PM_TASKS = {
  // Captions of the details, in front of their values.
  TASK_NAME: 'TASK NAME',
  CODE_NO: 'CODE NO',
  EQUIPMENT: 'EQUIPMENT',
  TASK_NOTE: 'TASK NOTE',
  START_DATE: 'START DATE',
  DUE_DATE: 'DUE DATE',

  // Lines of the history while a change waits.
  SAVE_STEPS_PENDING: 'Save steps pending',
  SAVE_READINGS_PENDING: 'Save readings pending',

  // Readings, and what a task needs before it can be closed.
  M_READING_OORANGE: 'You have an out of range meter reading. Do you want to save?',
  ADD_LABOR_BEFORE_CLOSE_PM: 'You must add labor before closing this PM.',
  COMPLETE_STEPS_BEFORE_CLOSE_PM: 'You must complete all steps to close this PM',
  OTHERS_COMPLETE_STEPS:
    'You may not mark the steps of this PM. Somebody who may has to complete them first.',

  // A task can't be shown.
  PM_NOT_AVAILABLE: 'Sorry, this PM is not available',

  // An unscheduled task.
  ENTER_NAME: 'You must enter a name',
  SELECT_ASSIGNEE2: 'You must select an assignee',
  LONG_TASK_NAME: 'Task Name must be less than 50 characters',
  TASK_NAME_REQUIRED: 'Task Name is required',
  SELECT_ASSIGNEE: 'Please select an assignee',
  DYS_COMPLETE_INVALID: 'Days to Complete is invalid',
  DYS_COMPLETE_LESS_5DIGIT: 'Days to Complete must be less than 5 digits',
  NEW_USCH_TASK_PENDING: 'New Unscheduled Task created pending',
} as const;

/** What the screens of impairments say. */
export const IMPAIRMENTS = {
  // What a new impairment lacks.
  SELECT_IMP_TYPE: 'Please select an impairment type',
  CHOOSE_IMP_START_DATE: 'Please choose impairment start date',
  CHOOSE_EXP_DURATION: 'Please choose expected duration',
  CHOOSE_IMP_RESTORED_DATE: 'Please choose impairment restored date',
  ENTER_IMP_DESC: 'Please enter the impairment description',
  ENTER_IMP_SYS: 'Please enter the impairment systems',

  NOTIFY_KEY_CONTACTS: 'Please notify every key contact first',

  IMP_DURATION_BUILDING_HOURS: 'Impairment duration extends beyond building operating hours',
  TASK_DELINKED: 'The Task will be delinked',
} as const;

/**
 * A task of preventive maintenance, and the short row that lists have of it. The fields named here are
 * decoded. All others stay on the record as the server sent them.
 */
import {
  flag,
  id,
  list,
  listOfTexts,
  overlay,
  record,
  text,
  texts,
  type Named,
} from '../core/text/decode.ts';
import { dateToQor } from '../core/text/dates.ts';
import { decodeIdentity } from '../records/reference.ts';
import { decodeHistoryEntry } from '../records/history.ts';
import { contactIn } from '../records/messages/recipients.ts';
import type { RecordAsTask } from '../records/stored-tasks.ts';

export type PMTaskRow = ReturnType<typeof decodeRow>;
export type PMTask = ReturnType<typeof decodePMTask>;
export type Step = ReturnType<typeof decodeStep>;
export type MeterReading = ReturnType<typeof decodeReading>;

export function decodeRow(value: unknown) {
  const fields = record(value);
  return {
    ...decodeIdentity(fields),
    ...texts(
      fields,
      'taskName',
      /** The names of the equipment and of where it stands. */
      'equipment',
      'equipmentLocation',
      'buildingName',
      'startDate',
      'dueDate',
    ),
    isCritical: flag(fields['isCritical']),
  } as const;
}

/** As My Tasks lists it. A task that was created here has no start date and no details yet. */
export const toTask = (task: PMTask): RecordAsTask => ({
  ...task,
  objectType: 'PM',
  dateCreated: task.startDate || dateToQor(new Date()),
  taskDescription: task.details || task.taskName,
});

export function decodePMTask(value: unknown) {
  const fields = record(value);
  return overlay(fields, {
    ...decodeRow(fields),
    ...contactIn(fields),
    ...texts(
      fields,
      'status',
      'details',
      'taskNote',
      /** The note that is the same on all tasks of this kind. */
      'taskNoteParent',
      'assignedTo',
      'workSummary',
    ),
    buildingId: id(fields['buildingId']),
    tenantId: id(fields['tenantId']),
    equipmentId: id(fields['equipmentId']),
    /** The assignee's party; '0' for nobody, which the server also leaves out. */
    assignedToId: id(fields['assignedToId']) || '0',
    steps: list(fields['steps'], decodeStep),
    stepsEditable: flag(fields['stepsEditable']),
    meterReadings: list(fields['meterReadings'], decodeReading),
    partsAndTools: listOfTexts(fields['partsAndTools']),
    /** Whether all steps have to be done before it can be closed. */
    onCloseRequireStepsPM: flag(fields['onCloseRequireStepsPM']),
    history: list(fields['history'], decodeHistoryEntry),
    documents: list(fields['documents'], record),
  } as const);
}

export const assigneeOf = ({ assignedToId: id, assignedTo: name }: PMTask): Named => ({ id, name });

export function isOpen({ status }: PMTask): boolean {
  return !['Completed', 'Closed', 'Cancelled'].includes(status);
}

function decodeStep(value: unknown) {
  const fields = record(value);
  return overlay(fields, {
    text: text(fields['text']),
    isStepDone: flag(fields['isStepDone']),
    /** Whether the step doesn't apply. */
    isStepNA: flag(fields['isStepNA']),
  });
}

function decodeReading(value: unknown) {
  const fields = record(value);
  return overlay(fields, {
    /** Names the reading to the server. */
    id: id(fields['id']),
    ...texts(fields, 'text', 'units', 'value', 'locationValue'),
    /** Undefined if there is no bound. */
    minValue: bound(fields['minValue']),
    maxValue: bound(fields['maxValue']),
    /** Whether the location of the reading can be entered, too; `locationId` is its parameter. */
    isLocation: flag(fields['isLocation']),
    locationId: id(fields['locationId']),
  });
}

function bound(value: unknown): number | undefined {
  const number = Number.parseFloat(text(value));
  return Number.isNaN(number) ? undefined : number;
}

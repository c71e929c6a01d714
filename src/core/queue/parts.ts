/** The parts of records that changes touch. A misspelt one doesn't compile. */

/** Those that a record has once. */
type Single =
  | 'acknowledgement'
  | 'arrival'
  | 'assignment'
  | 'closing'
  | 'comment'
  | 'consent'
  | 'costs'
  | 'critical'
  | 'details'
  | 'expected end'
  | 'flag'
  | 'form'
  | 'hold'
  | 'hours'
  | 'labor'
  | 'material'
  | 'narrative'
  | 'note'
  | 'photo'
  | 'position'
  | 'questions'
  | 'readings'
  | 'record'
  | 'services'
  | 'signature'
  | 'stamp'
  | 'steps'
  | 'submission'
  | 'task'
  | 'type';
/** Those that are told apart by an id, such as `answer q_12`. */
type Several = 'answer' | 'auto' | 'code' | 'coding' | 'item' | 'message' | 'person';

export type PartKind = Single | Several;
export type Part = Single | `${Several} ${string}` | `another ${PartKind}`;

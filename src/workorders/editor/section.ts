/** The types for the sections of a work order. */
import type { Files } from '../../photos/files-section.ts';
import type { Billed } from '../../records/charges/billing-fields.ts';
import type * as records from '../../records/editor/section.ts';
import type { Clocked } from '../../timer/tracked.ts';
import type { WorkOrder } from '../work-order.ts';

export interface Known extends Files, Billed, Clocked {}

export type Props = records.SectionProps<WorkOrder, Known>;
export type Editor = records.Editor<WorkOrder>;
export type MakeSection = records.MakeSection<WorkOrder, Known>;

/**
 * The client's messages, by key. A key that doesn't exist doesn't compile; nor do two tables with different
 * texts for the same key.
 */
import { EQUIPMENT } from './equipment.ts';
import { GENERIC } from './generic.ts';
import { IMPAIRMENTS } from './impairments.ts';
import { INCIDENTS } from './incidents.ts';
import { INSPECTIONS } from './inspections.ts';
import { PM_TASKS } from './pm-tasks.ts';
import { TENANT_COMMUNICATION } from './tenant-communication.ts';
import { WORK_ORDERS } from './work-orders.ts';

export const STRINGS = {
  ...GENERIC,
  ...WORK_ORDERS,
  ...PM_TASKS,
  ...EQUIPMENT,
  ...IMPAIRMENTS,
  ...INSPECTIONS,
  ...INCIDENTS,
  ...TENANT_COMMUNICATION,
} as const satisfies typeof GENERIC &
  typeof WORK_ORDERS &
  typeof PM_TASKS &
  typeof EQUIPMENT &
  typeof IMPAIRMENTS &
  typeof INSPECTIONS &
  typeof INCIDENTS &
  typeof TENANT_COMMUNICATION;

/** Every text that the client says, by its key; a key that doesn't exist doesn't compile. */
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
} as const;

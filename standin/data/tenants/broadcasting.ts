/**
 * What buildings have for messages to their tenants: groups of people, texts for every day, and a telephone
 * service.
 */
import type { Building, Party } from '../records.ts';

interface Template {
  readonly name: string;
  readonly subject: string;
  readonly message: string;
  /** What people can answer to a call. */
  readonly requestResponseDefaults?: readonly string[];
}

export interface TenantMessage {
  readonly kind: 'broadcast' | 'announcement' | 'gallery photo';
  readonly by: Party;
  readonly at: number;
  /** The name of a building, a gallery, or "All Buildings". */
  readonly where: string;
  readonly title: string;
  readonly text: string;
  /** The name of a group, and addresses that were typed. */
  readonly to: readonly string[];
  /** Such as email and phone. */
  readonly ways: readonly string[];
  readonly prompts: readonly string[];
  readonly photo: Uint8Array | undefined;
}

export const hasTelephoneService = ({ id }: Building) => id % 2 === 1;

/** One group is the same everywhere, the others are the building's own. */
export const groupsOf = ({ id }: Building) => [
  { id: 7, name: 'Emergency Contacts' },
  ...['All Tenants', 'Office Managers'].map((name, place) => ({ id: id * 100 + place, name })),
];

export const templatesOf = ({ name }: Building): readonly Template[] => [
  {
    name: 'Elevator Service',
    subject: 'Elevators out of service',
    message: 'The elevators are being serviced. Please use the stairs & allow some extra time.',
  },
  {
    name: 'Evacuation Drill',
    subject: 'Evacuation drill',
    message: 'This is a drill. Please leave the building now and answer once you are outside.',
    requestResponseDefaults: ['I am outside', 'I need help'],
  },
  {
    name: 'Water Shut-Off',
    subject: 'No water tonight',
    message: `The water in ${name} is shut off tonight from 10 PM to 4 AM.`,
    requestResponseDefaults: [],
  },
];

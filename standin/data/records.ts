/** The types of the organization's records. How they are sent to a client is up to `calls/`. */
import type { Material, Rate } from './charges.ts';
import type { IssueType } from './workorders/issue-types.ts';
import type { JobCost } from './workorders/job-costs.ts';
import type { WorkOrderForm } from './workorders/work-order-forms.ts';

export interface Party {
  readonly id: number;
  readonly name: string;
  readonly phone: string;
  /** The vendor company that this person works for, or that this party is. */
  readonly vendor?: string;
  readonly isCompany?: boolean;
}

export interface User {
  readonly id: number;
  readonly login: string;
  password: string;
  readonly party: Party;
  readonly canAssign: boolean;
  readonly onDemand: boolean;
  hasGeolocationAgreement: boolean;
  /** Parts of the log-in's reply that differ from those of other users. */
  rights?: object;
  /** By date, such as 2024-03-04. */
  readonly timeCard: Map<string, TimeCardDay>;
}

export interface TimeType {
  readonly id: number;
  readonly code: string;
  readonly name: string;
  readonly isActive: boolean;
  readonly requireComment: boolean;
}

export interface TimeEntry {
  readonly type: TimeType;
  readonly hours: number;
  readonly comment: string;
}

export interface TimeCardDay {
  readonly date: string;
  readonly entries: readonly TimeEntry[];
  /** Empty until it is submitted. */
  readonly status: '' | 'submitted' | 'approved' | 'approved_and_locked' | 'rejected';
  /** Why it was rejected. */
  readonly reason: string;
  readonly code: number;
}

export interface Named {
  readonly id: number;
  readonly name: string;
}

export interface Suite {
  readonly id: number;
  readonly floor: string;
  readonly name: string;
  readonly category: string;
  readonly categoryId: number;
  readonly inOfficeLocations: readonly Named[];
}

export interface Contact extends Party {
  readonly suite: Suite;
}

export interface Tenant {
  readonly id: number;
  /** The id by which notes and photos name the company. */
  readonly partyId: number;
  readonly name: string;
  readonly suites: readonly Suite[];
  readonly contacts: readonly Contact[];
  readonly documents: Attachment[];
  /** Those that phones have sent, the newest first. */
  readonly notes: TenantNote[];
}

export interface TenantNote {
  readonly details: string;
  readonly at: number;
  readonly by: string;
}

export interface Building {
  readonly id: number;
  code: number;
  name: string;
  address: {
    readonly street: string;
    readonly city: string;
    readonly state: string;
    readonly zip: string;
  };
  readonly floors: readonly Named[];
  readonly suites: readonly Suite[];
  tenants: readonly Tenant[];
  laborRates: readonly Rate[];
  materials: readonly Material[];
  /** Parts of its record that differ from those of other buildings. */
  settings?: object;
}

export type Status =
  | 'New'
  | 'Open'
  | 'Open/On-Hold'
  | 'Scheduled'
  | 'Completed'
  | 'Closed'
  | 'Cancelled';

/** One line of a record's history, the newest first. Times are in milliseconds since 1970. */
export interface HistoryEntry {
  readonly details: string;
  readonly at: number;
  readonly by: string;
  /** Who was told of it. */
  readonly notifications?: string;
}

export interface Attachment {
  readonly id: number;
  readonly uniqueDocumentId: string;
  readonly filename: string;
  readonly notes: string;
  readonly kind: 'photo' | 'signature' | 'file';
  readonly type: string;
  readonly bytes: Uint8Array<ArrayBuffer>;
  /** A photo that a phone has sent has one size only. */
  readonly small?: Uint8Array<ArrayBuffer>;
  readonly thumb?: Uint8Array<ArrayBuffer>;
  readonly at: number;
  readonly by: string;
}

interface Position {
  readonly latitude: string;
  readonly longitude: string;
}

/** A question of a work order's issue type, as a phone has sent it. */
export interface Question {
  readonly inputId: string;
  readonly externalKey: string;
  readonly mpId: string;
  readonly value: string;
  readonly options: readonly Option[];
  readonly checkboxes: readonly Option[];
}

interface Option {
  readonly id: string;
  readonly externalKey: string;
  readonly title: string;
  readonly selected: boolean;
}

/** What tasks, incidents and the like have in common: people add photos and write messages to each other. */
export interface Matter {
  readonly id: number;
  /** The placeholder under which a phone created it. */
  readonly externalMapping?: string;
  code: number;
  building: Building;
  /** Whom to ask about it. */
  contact: Party;
  readonly history: HistoryEntry[];
  readonly documents: Attachment[];
}

/** What all kinds of tasks have in common. */
export interface Task extends Matter {
  details: string;
  /** The tenant who asks; without one, it is for the organization itself. */
  tenant: Tenant | undefined;
  assignee: Party | undefined;
  status: Status;
  workSummary: string;
  hours: number;
  /** What a phone's work clock has recorded, and what of it is billed; nothing before that. */
  timed?: { readonly recorded: number; readonly billable: number };
}

export interface WorkOrder extends Task {
  floor: string;
  suite: string;
  suiteId: number;
  location: string;
  issueType: IssueType;
  critical: boolean;
  flag: number;
  readonly createdAt: number;
  acknowledgedAt: number | undefined;
  arrivedAt: number | undefined;
  scheduledAt: number | undefined;
  stampedPosition: Position | undefined;
  photoPosition: Position | undefined;
  form: WorkOrderForm | undefined;
  questions: readonly Question[];
  jobCost: JobCost;
}

interface Step {
  readonly text: string;
  readonly state: 'done' | 'not applicable' | undefined;
}

export interface MeterReading {
  readonly id: string;
  readonly text: string;
  readonly units?: string;
  readonly minValue?: number;
  readonly maxValue?: number;
  /** Whether the place of the reading is recorded, too. */
  readonly hasLocation?: boolean;
  readonly value: string;
  readonly location: string;
}

/** A task of preventive maintenance. */
export interface PMTask extends Task {
  readonly name: string;
  readonly equipment: Equipment;
  readonly note: string;
  readonly startAt: number;
  readonly dueAt: number;
  steps: readonly Step[];
  readings: readonly MeterReading[];
  readonly partsAndTools: readonly string[];
}

/** A code on a door or a machine. */
interface Label {
  readonly code: string;
  readonly by: string;
  readonly at: number;
}

/** A floor, a suite or a room within it, and the code on its door. */
export interface DoorLabel extends Label {
  readonly buildingId: number;
  readonly floorId: number;
  readonly suiteId: number | undefined;
  readonly roomId: number | undefined;
}

/** A machine that is looked after. */
export interface Equipment {
  readonly id: number;
  /** The placeholder under which a phone created it. */
  readonly externalMapping?: string;
  building: Building;
  name: string;
  category: Named;
  suite: Suite | undefined;
  /** Its place there, in words. */
  location: string;
  isCritical: boolean;
  status: string;
  /** By the names under which phones send them. */
  details: Readonly<Record<string, string>>;
  /** What is entered in the organization's own fields, by their ids. */
  fields: ReadonlyMap<string, string>;
  codes: readonly Label[];
  readonly history: HistoryEntry[];
  readonly documents: Attachment[];
}

/** What somebody has written to a user about a task or an incident. */
export interface Message {
  readonly id: number;
  readonly to: User;
  readonly matter: Matter;
  readonly subject: string;
  readonly from: string;
  readonly at: number;
  isSeen: boolean;
}

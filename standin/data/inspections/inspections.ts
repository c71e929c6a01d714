/**
 * Makes the inspections that an organization has open on an ordinary day: of rooms, of a tenant's suite,
 * of a machine, and one of every suite in a building.
 */
import { careFor } from '../equipment/equipment.ts';
import { passOrFail, type AskedQuestion, type InspectionTemplate } from './inspection-templates.ts';
import type {
  Attachment,
  Building,
  Equipment,
  Named,
  Party,
  PMTask,
  Suite,
  Task,
  Tenant,
  WorkOrder,
} from '../records.ts';

const DAY = 24 * 60 * 60 * 1000;

export interface Inspection extends Task {
  readonly name: string;
  readonly kind: 'classic' | 'equipment' | 'dynamic';
  readonly dueAt: number;
  completedAt: number | undefined;
  readonly header: readonly InspectionQuestion[];
  sections: readonly InspectionSection[];
}

export interface InspectionSection {
  readonly id: number;
  readonly name: string;
  /** Only sections of a dynamic inspection have a floor and a suite. */
  readonly floor?: Named;
  readonly suite?: Suite;
  code: number;
  readonly questions: readonly InspectionQuestion[];
}

export interface InspectionQuestion extends AskedQuestion {
  readonly id: number;
  /** The keys of the phone that has created the inspection. */
  readonly keys?: QuestionKeys;
  /** The steps of the machine's maintenance. */
  readonly steps?: readonly string[];
  readonly equipment?: Equipment;
  readonly plannedTask?: PMTask;
  answer: InspectionAnswer;
  readonly documents: Attachment[];
  readonly workOrders: WorkOrder[];
  readonly tasks: PMTask[];
}

export interface QuestionKeys {
  readonly question: string;
  readonly answer: string;
  readonly choices: readonly string[];
}

export interface InspectionAnswer {
  readonly text: string;
  /** The indexes of the chosen choices. */
  readonly chosen: ReadonlySet<number>;
  /** What was typed, by the index of the choice that asks for it. */
  readonly prompts: ReadonlyMap<number, string>;
}

const NO_ANSWER: InspectionAnswer = { text: '', chosen: new Set(), prompts: new Map() };

/** The ids of an inspection's questions begin with its own id. Those of the answers follow after them. */
const ROOM_FOR_QUESTIONS = 100_000;
const ROOM_FOR_SECTIONS = 100;
export const answerId = ({ id }: InspectionQuestion) => id + ROOM_FOR_QUESTIONS / 2;

type Plan = Pick<Inspection, 'id' | 'code' | 'name' | 'building' | 'tenant' | 'dueAt'> & {
  readonly externalMapping?: string;
  readonly assignee: Party;
  readonly by: Party;
  readonly createdAt: number;
};

type KeysOf = (place: number) => QuestionKeys | undefined;
type Questions = Pick<Inspection, 'header'> & {
  readonly sections: readonly Omit<InspectionSection, 'code'>[];
};

export function makeInspection(
  template: InspectionTemplate,
  plan: Plan,
  keysOf?: KeysOf,
): Inspection {
  return template.isDynamic
    ? inspection(plan, 'dynamic', askInEachSuite(template, plan))
    : inspection(plan, 'classic', makeQuestions(template, plan.id, keysOf));
}

/** The questions of a template, for the inspection or the template of this id. */
export function makeQuestions(
  { header, sections }: Pick<InspectionTemplate, 'header' | 'sections'>,
  id: number,
  keysOf?: KeysOf,
): Questions {
  const ask = askFrom(id, keysOf);
  return {
    header: header.map(ask),
    sections: Object.entries(sections).map(([name, questions], place) => ({
      id: id * ROOM_FOR_SECTIONS + place,
      name,
      questions: questions.map(ask),
    })),
  };
}

function askInEachSuite(
  { header, sections }: InspectionTemplate,
  { id, building }: Pick<Plan, 'id' | 'building'>,
): Questions {
  const ask = askFrom(id);
  return {
    header: header.map(ask),
    sections: building.suites.map((suite) => ({
      id: suite.id,
      name: suite.name,
      floor: building.floors.find(({ name }) => name === suite.floor)!,
      suite,
      questions: Object.values(sections).flatMap((questions) => questions.map(ask)),
    })),
  };
}

/** An inspection that asks whether each machine is in order, and shows the steps of its maintenance. */
function makeEquipmentInspection(
  plan: Plan,
  machines: readonly Equipment[],
  tasks: Iterable<PMTask>,
): Inspection {
  const ask = askFrom(plan.id);
  const planned = new Map(Array.from(tasks, (task) => [task.equipment, task]));
  const sections = machines.map((equipment, place) => {
    const { name, steps } = careFor(equipment);
    const plannedTask = planned.get(equipment);
    const question = {
      ...ask(passOrFail(name)),
      steps,
      equipment,
      ...(plannedTask && { plannedTask }),
    };
    return { id: place + 1, name: equipment.name, questions: [question] };
  });
  return inspection(plan, 'equipment', { header: [], sections });
}

function askFrom(inspectionId: number, keysOf: KeysOf = () => undefined) {
  let place = 0;
  return (asked: AskedQuestion): InspectionQuestion => {
    const keys = keysOf(place);
    place += 1;
    return {
      ...asked,
      id: inspectionId * ROOM_FOR_QUESTIONS + place,
      ...(keys && { keys }),
      answer: NO_ANSWER,
      documents: [],
      workOrders: [],
      tasks: [],
    };
  };
}

function inspection(
  { by, createdAt, ...plan }: Plan,
  kind: Inspection['kind'],
  { header, sections }: Questions,
): Inspection {
  return {
    ...plan,
    kind,
    header,
    sections: sections.map((section) => ({ ...section, code: plan.code })),
    details: plan.name,
    contact: plan.tenant?.contacts[0] ?? by,
    status: 'Open',
    completedAt: undefined,
    workSummary: '',
    hours: 0,
    history: [
      { details: `Inspection assigned to ${plan.assignee.name}`, at: createdAt, by: by.name },
    ],
    documents: [],
  };
}

interface Given {
  readonly to: Party;
  readonly count: number;
  readonly where: readonly Building[];
}

/** When it is due, in days from now: one is late already. */
const DUE = [3, 10, -2, 21, 7];
/** In days: how long before it is due an inspection may begin. All may begin at once. */
const TIME_FOR_IT = 28;

/** The first four inspections of each person are of different kinds, and spread over their buildings. */
export function makeInspections(
  firstId: number,
  given: readonly Given[],
  {
    templates,
    equipment,
    pmTasks,
    by,
    now,
  }: {
    readonly templates: readonly InspectionTemplate[];
    readonly equipment: readonly Equipment[];
    readonly pmTasks: readonly PMTask[];
    readonly by: Party;
    readonly now: number;
  },
): Inspection[] {
  const [walk, moveOut, suites] = templates as [
    InspectionTemplate,
    InspectionTemplate,
    InspectionTemplate,
  ];
  const plans = given.flatMap(({ to, count, where }) =>
    Array.from({ length: count }, (_, place) => ({
      to,
      place,
      building: where[place % where.length]!,
    })),
  );
  return plans.map(({ to, place, building }, index) => {
    const dueAt = new Date(now + DUE[place % DUE.length]! * DAY).setHours(17, 0, 0, 0);
    const plan = (name: string, tenant?: Tenant): Plan => ({
      id: firstId + index,
      code: now,
      name,
      building,
      tenant,
      assignee: to,
      by,
      dueAt,
      createdAt: dueAt - TIME_FOR_IT * DAY,
    });
    switch (place) {
      case 1:
        return makeInspection(suites, plan(suites.name));
      case 2:
        return makeInspection(moveOut, plan(moveOut.name, building.tenants[0]));
      case 3: {
        const machines = equipment.filter((one) => one.building === building).slice(0, 4);
        return makeEquipmentInspection(plan('Plant Room Inspection'), machines, pmTasks);
      }
      default:
        return makeInspection(walk, plan(walk.name));
    }
  });
}

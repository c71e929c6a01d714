/**
 * Links from one module to pages of another, since modules don't import each other. A module offers the links
 * to its own pages; the others show a link only if it is offered.
 */
import type { Location } from '../buildings/locations/locations.ts';
import type { ModuleName } from '../sync/modules.ts';
import { isOpenable } from './modules.ts';
import type { Alongside, Editable } from './save.ts';

interface ModuleLinks {
  /** To the open PM tasks of a machine. */
  readonly tasksOfEquipment: (equipment: MachineOfBuilding) => Promise<unknown>;
  /** To the work orders of a floor, a suite or a place within it. */
  readonly workOrdersOf: (place: Location & { readonly buildingId: string }) => Promise<unknown>;
  /** To the record of a machine; `summary` is what is known of it, should the device not have it. */
  readonly equipment: (equipment: MachineOfBuilding, summary?: unknown) => Promise<unknown>;
  readonly equipmentSearch: () => Promise<unknown>;
  /** To the PM tasks of a building, where the user picks one for another record; undefined if they don't. */
  readonly pickTask: (buildingId: string) => Promise<PickedTask | undefined>;
  /** To the form of a new, unscheduled PM task; undefined if the user creates none. */
  readonly newTask: (seed: TaskSeed, alongside: Alongside) => Promise<Editable | undefined>;
}

/** The answer about a machine that a new PM task is created from. */
export interface TaskSeed {
  /** The record with the answer; the task is for its building. */
  readonly opener: Editable & { readonly buildingName: string };
  readonly answerId: string;
  /** The planned task of the machine, '' for none. */
  readonly scheduledIssueId: string;
  readonly name: string;
  readonly notes: string;
}

export interface PickedTask {
  readonly id: string;
  readonly name: string;
}

export interface MachineOfBuilding {
  readonly id: string;
  readonly buildingId: string;
}

const offered: Partial<ModuleLinks> = {};
const needed = new Map<string, ModuleName>();

/** With `module` the links are only for users who may see that module. */
export function offerModuleLinks(links: Partial<ModuleLinks>, module?: ModuleName): void {
  Object.assign(offered, links);
  if (module) for (const name of Object.keys(links)) needed.set(name, module);
}

/** Undefined where no module offers it to this user. */
export function moduleLink<Name extends keyof ModuleLinks>(
  name: Name,
): ModuleLinks[Name] | undefined {
  const module = needed.get(name);
  return !module || isOpenable(module) ? offered[name] : undefined;
}

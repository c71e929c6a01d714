/** Material used on a work order, and materials that a phone creates. */
import { MATERIAL_CATEGORIES } from '../data/charges.ts';
import { nextCode } from '../data/data.ts';
import type { Task } from '../data/records.ts';
import { askedBuilding } from './buildings.ts';
import { refuse, type Asked } from './route.ts';

/**
 * Looks among the materials of the task's own building and returns the line for the history, which
 * `change` then stores. An unknown material gives undefined, and so does a quantity that is
 * missing, zero or not a number.
 */
export function useMaterial(task: Task, { parameters }: Asked): string | undefined {
  const material = task.building.materials.find(({ id }) => id === Number(parameters.get('pdm')));
  const quantity = Number(parameters.get('pdqty'));
  return material && quantity ? `${material.name} x ${quantity}` : undefined;
}

export function createMaterial(asked: Asked): object {
  const { data, parameters } = asked;
  const building = askedBuilding(asked);
  if (!building) return refuse('You have no access to this building.');
  const category = MATERIAL_CATEGORIES.find(
    ({ id }) => id === Number(parameters.get('categoryid')),
  );
  const name = parameters.get('name') ?? '';
  if (!category || !name) return refuse('A category and a name are needed.');
  // Names are compared exactly, so a different case or an extra space makes a different material.
  if (building.materials.some((one) => one.name === name)) {
    return refuse(`The building already has the material ${name}.`);
  }
  const material = {
    id: ++data.lastId,
    name,
    categoryId: category.id,
    categoryName: category.name,
    cost: Number(parameters.get('unitCost')),
    defaultMarkup: Number(parameters.get('qormrrate')),
  };
  // Replaces the array and does not push to it, so code still holding the earlier array sees no
  // new entry.
  building.materials = [...building.materials, material];
  // A new code makes the hash of a list that contains this building differ.
  building.code = nextCode(data);
  return { material };
}

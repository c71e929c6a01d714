/**
 * What a user enters for a piece of equipment, as one flat value: read from the record, applied to it again,
 * and turned into parameters. Values that they leave alone stay as they are, even if they are no longer
 * offered.
 */
import type { Parameters } from '../../core/requests/builders.ts';
import { filled, parametersOf, type Typed } from '../fields/own-fields.ts';
import type { Layout, Section } from '../fields/layout.ts';
import { DETAILS, MEASUREMENTS, USUAL, type UsualName } from '../fields/usual.ts';
import type { Equipment } from '../equipment.ts';

/** A choice from a list. It has its name, too, since the list may no longer have it. */
interface Chosen {
  readonly id: string;
  readonly name: string;
}

export interface Entered extends Readonly<Record<UsualName, string>> {
  readonly name: string;
  readonly status: string;
  readonly category: Chosen;
  readonly critical: boolean;
  readonly floor: Chosen;
  readonly suite: Chosen;
  readonly vendor: Chosen;
  /** The place there, as text. */
  readonly where: string;
  readonly notes: string;
  /** What was typed in the organization's custom fields. */
  readonly own: Typed;
}

export function enteredIn(equipment: Equipment): Entered {
  const { location, details, measurements } = equipment;
  const usual = Object.keys(USUAL).map((name) => [name, { ...details, ...measurements }[name]]);
  return {
    ...(Object.fromEntries(usual) as Record<UsualName, string>),
    name: equipment.name,
    status: equipment.status,
    category: { id: equipment.categoryId, name: equipment.categoryName },
    critical: equipment.critical,
    floor: { id: location.locationId, name: location.floor },
    suite: { id: location.floorId, name: location.suite },
    vendor: { id: details.vendorId, name: details.vendorName },
    where: location.location,
    notes: details.notes,
    own: {},
  };
}

/** The custom sections of the chosen category; undefined if it has the usual fields. */
function sectionsFor(
  equipment: Equipment,
  { category }: Pick<Entered, 'category'>,
  layout: Layout | undefined,
): readonly Section[] | undefined {
  const isOther = category.id !== equipment.categoryId || equipment.id === '';
  if (isOther) return layout?.sections;
  return equipment.isDefaultLayout ? undefined : equipment.layoutSections;
}

/** The same, with what was typed filled in. */
export function ownSections(
  equipment: Equipment,
  entered: Entered,
  layout: Layout | undefined,
): readonly Section[] | undefined {
  const sections = sectionsFor(equipment, entered, layout);
  return sections && filled(sections, entered.own);
}

/** The record with what was entered. `layout` is that of the chosen category. */
export function changed(
  equipment: Equipment,
  entered: Entered,
  layout: Layout | undefined,
): Equipment {
  const { category, floor, suite, vendor } = entered;
  const sections = sectionsFor(equipment, entered, layout);
  const isOther = category.id !== equipment.categoryId;
  const pick = (names: object) =>
    Object.fromEntries(Object.keys(names).map((name) => [name, entered[name as UsualName]]));
  const common = {
    ...equipment,
    name: entered.name,
    status: entered.status,
    categoryId: category.id,
    categoryName: category.name,
    critical: entered.critical,
    location: {
      ...equipment.location,
      locationId: floor.id,
      floor: floor.name,
      floorId: suite.id,
      suite: suite.name,
    },
  };
  if (sections) {
    return {
      ...common,
      isDefaultLayout: false,
      layoutId: isOther || equipment.id === '' ? layout!.id : equipment.layoutId,
      layoutSections: filled(sections, trimmed(entered.own)),
      details: { ...equipment.details, notes: entered.notes },
    } as Equipment;
  }
  return {
    ...common,
    isDefaultLayout: true,
    layoutId: '0',
    location: { ...common.location, location: entered.where },
    details: {
      ...equipment.details,
      ...pick(DETAILS),
      vendorId: vendor.id,
      vendorName: vendor.name,
      notes: entered.notes,
    },
    measurements: { ...equipment.measurements, ...pick(MEASUREMENTS) },
  };
}

/** Keyboards add a space after a word that they complete. */
const trimmed = (typed: Typed): Typed =>
  Object.fromEntries(Object.entries(typed).map(([id, value]) => [id, value.trim()]));

/**
 * The parameters of all fields. The suite's id is enough to name its floor. The building is among them, since
 * the office may move the equipment to another one.
 */
export function toParameters(equipment: Equipment): Parameters {
  const { location, details, measurements } = equipment;
  const common = {
    qorequipcritical: equipment.critical ? 1 : '',
    qorequipname: equipment.name,
    status: equipment.status,
    equip_ctgry: equipment.categoryId,
    site_id: location.buildingId,
    qorequiplocid: location.floorId,
  };
  if (!equipment.isDefaultLayout) {
    return {
      ...common,
      ...parametersOf(equipment.layoutSections),
      fcid: equipment.layoutId,
      eqnotes: details.notes,
    };
  }
  const all: Readonly<Record<string, unknown>> = { ...details, ...measurements };
  return {
    ...common,
    qorlocation: location.location,
    ...Object.fromEntries(
      Object.entries(USUAL).map(([name, { sent }]) => [sent, String(all[name])]),
    ),
    vndr: details.vendorId,
    eqnotes: details.notes,
  };
}

/**
 * The draft of a piece of equipment that is added or changed, and how it is saved. It stays until the user
 * saves or discards it, even if the record changes meanwhile.
 */
import { getBuilding } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import type { StoreOp } from '../../core/store/store.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { readFormValues } from '../../kit/controls/form-values.ts';
import { showFault, type Fault } from '../../kit/controls/fault.ts';
import { draft, type Draft } from '../../kit/drafts.ts';
import { say } from '../../kit/news.ts';
import type { RecordHost } from '../../records/editor/editor.ts';
import { newRecord } from '../../records/new-record.ts';
import { lastingId } from '../../records/reference.ts';
import { addEquipment, saveEquipment } from '../changes.ts';
import { decodeEquipment, type Equipment } from '../equipment.ts';
import type { Layout } from '../fields/layout.ts';
import { faultOf } from '../fields/own-fields.ts';
import { allEquipment } from '../repository.ts';
import { changed, enteredIn, ownSections, type Entered } from './entered.ts';

interface Entry {
  readonly typed: Draft<Entered>;
  readonly save: () => Promise<void>;
}

/** The custom fields of the chosen category. */
type LayoutOf = (entered: Entered) => Layout | undefined;

export const draftOf = (equipment: Equipment) => `eqRecord_${lastingId(equipment)}_edit`;

/** `code` was scanned, and can be added to the new record; '' for none. */
export async function adding(
  host: RecordHost,
  blank: Equipment,
  code: string,
  layoutOf: LayoutOf,
  signal: AbortSignal,
): Promise<Entry> {
  const added = await newRecord(
    allEquipment,
    {
      draftKey: `eqRecord_new_${blank.buildingId}`,
      marker: 'VANTROEQID',
      noun: 'equipment record',
      untouched: enteredIn(blank),
      content: host.content,
      async created(equipment, more) {
        const typed = await draft(draftOf(equipment), enteredIn(equipment), signal);
        if (more) {
          const { placeholder: _, at: __, ...entered } = more;
          typed.change(entered);
        }
        await host.leave({ to: ['pageEqRecord', { id: equipment.id, code }] });
      },
    },
    signal,
  );
  const { typed } = added;

  function make() {
    const { placeholder, ...entered } = typed.value;
    const layout = layoutOf(entered);
    return (
      faultIn(blank, entered, layout) ?? addEquipment(placeholder, changed(blank, entered, layout))
    );
  }
  return { typed, save: () => added.create(make, STRINGS.RECORD_ADDED) };
}

export async function changing(
  host: RecordHost,
  equipment: Equipment,
  layoutOf: LayoutOf,
  signal: AbortSignal,
): Promise<Entry> {
  const before = enteredIn(equipment);
  const typed = await draft(draftOf(equipment), before, signal);

  async function keep(entered: Entered, removal: StoreOp): Promise<void> {
    const stored = await allEquipment.read(equipment.id);
    // The record may have changed since the form was opened: only what was typed here is applied to it.
    const names = Object.keys(before) as (keyof Entered)[];
    const changes = Object.fromEntries(
      names.filter((name) => entered[name] !== before[name]).map((name) => [name, entered[name]]),
    );
    const layout = layoutOf(entered);
    const apply = (record: Equipment) =>
      changed(record, { ...enteredIn(record), ...changes }, layout);
    await saveEquipment(stored ?? equipment, apply, readFormValues(host.content), [removal]);
  }

  async function save(): Promise<void> {
    const entered = typed.value;
    const fault = faultIn(equipment, entered, layoutOf(entered));
    if (fault) return showFault(fault);
    // Anything typed during the save would be lost.
    host.content.inert = true;
    try {
      if (!(await typed.save(entered, (removal) => keep(entered, removal)))) return;
    } finally {
      host.content.inert = false;
    }
    say(STRINGS.CHANGES_SAVED);
    await host.leave();
  }
  return { typed, save };
}

/** The first thing to correct. */
function faultIn(
  equipment: Equipment,
  entered: Entered,
  layout: Layout | undefined,
): Fault | undefined {
  const { name, floor, suite } = entered;
  if (!name.trim()) return { text: STRINGS.NAME_REQUIRED, field: 'txtNameEq2' };
  if (floor.id && !suite.id) return { text: STRINGS.SUITE_REQUIRED, field: 'ddSuiteEq2' };
  return faultOf(ownSections(equipment, entered, layout) ?? []);
}

/** The initial values of a new record: operational, in the first category. */
export async function blankIn(buildingId: string): Promise<Equipment> {
  const building = await getBuilding(buildingId);
  const [category] = getPMO().equipmentCategoryTypes;
  return decodeEquipment({
    status: 'Operational',
    categoryId: category?.id,
    categoryName: category?.name,
    location: { buildingId, building: building?.buildingName },
  });
}

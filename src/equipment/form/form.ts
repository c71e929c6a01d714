/** The form in which a piece of equipment is added or changed. */
import { html, render } from 'lit-html';
import type { Building } from '../../buildings/building.ts';
import { buildingSource } from '../../buildings/buildings.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { tap } from '../../kit/controls/binding.ts';
import { say } from '../../kit/news.ts';
import type { RecordHost } from '../../records/editor/editor.ts';
import { watch } from '../../records/watch.ts';
import { layoutFor, layouts } from '../fields/layout.ts';
import { allEquipment } from '../repository.ts';
import { ownSections, type Entered } from './entered.ts';
import { adding, blankIn, changing } from './entry.ts';
import { fieldsOfForm } from './fields.ts';

type Opened =
  | { readonly id: string; readonly code: string }
  | { readonly buildingId: string; readonly code: string };

export async function showForm(
  host: RecordHost,
  opened: Opened,
  signal: AbortSignal,
): Promise<void> {
  const isNew = 'buildingId' in opened;
  const equipment = isNew ? await blankIn(opened.buildingId) : await allEquipment.read(opened.id);
  if (!equipment) {
    // It was deleted in another window.
    say(STRINGS.EQ_DELETED);
    await host.leave();
    return;
  }
  let building: Building | undefined;
  const allLayouts = await layouts.read();
  const layoutOf = ({ category }: Entered) => layoutFor(allLayouts, category.id);
  const { typed, save } = isNew
    ? await adding(host, equipment, opened.code, layoutOf, signal)
    : await changing(host, equipment, layoutOf, signal);
  if (signal.aborted) return;

  async function cancel(): Promise<void> {
    await typed.discard();
    await host.leave();
  }

  function draw(): void {
    const entered = typed.value;
    const own = ownSections(equipment!, entered, layoutOf(entered));
    render(fieldsOfForm({ equipment: equipment!, building, entered, own, enter }), host.content);
  }
  function enter(changes: Partial<Entered>): void {
    typed.change(changes);
    draw();
  }

  render(
    html`${isNew ? 'Add Equipment' : 'Edit Equipment'}<small
        >${equipment.location.building}</small
      >`,
    host.title,
  );
  render(
    html`<button id="btnEqRecordCancel" @click=${tap(cancel)}>Cancel</button>
      <button id=${isNew ? 'btnEqRecordNew' : 'btnEqRecordSave'} class="main" @click=${tap(save)}>
        Save
      </button>`,
    host.actions,
  );
  const { buildingId } = equipment;
  await watch(
    buildingSource(buildingId),
    (latest) => {
      building = latest;
      draw();
    },
    signal,
  );
}

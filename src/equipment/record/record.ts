/** The screen of a piece of equipment: its sections, and what they need to know besides the record. */
import { html } from 'lit-html';
import { getKV } from '../../core/store/store.ts';
import { storeKeyOf } from '../../kit/drafts.ts';
import { filesSection } from '../../photos/files-section.ts';
import { filesOfRecord, pendingPhotosKey } from '../../photos/pending-photos.ts';
import type { RecordScreen } from '../../records/editor/editor.ts';
import type { Equipment } from '../equipment.ts';
import { draftOf } from '../form/entry.ts';
import { findEquipment, getEquipmentById, renewEquipment } from '../loaders.ts';
import { allEquipment } from '../repository.ts';
import { actions } from './actions.ts';
import { closedTasks, details, top } from './facts.ts';
import { links } from './links.ts';
import { scannedCode } from './scanned-code.ts';
import type { Known } from './section.ts';
import './record.css';

const files = filesSection<Equipment, Known>({
  suffix: 'EQ',
  mayAdd: () => true,
  toWrite({ parameters, touches, formValues, enclosed }) {
    // The server accepts no position here.
    const known = Object.entries(parameters).filter(([name]) => !/^l(at|ong)itude$/.test(name));
    return {
      parameters: {
        ...Object.fromEntries(known),
        fsbmt: 'AddEquipmentDocument',
        dotyp: 'SITE_EQUIPMENT',
        extMappings: 1,
      },
      touches,
      ...(formValues && { formValues }),
      ...(enclosed && { enclosed }),
    };
  },
});

/** `code` was scanned, and can be added to this record; '' for none. */
export function recordScreen({
  id,
  code,
}: Readonly<Record<'id' | 'code', string>>): RecordScreen<Equipment, Known> {
  const scanned = { code };
  const find = (signal: AbortSignal) => findEquipment(getEquipmentById(id), signal);
  return {
    name: 'eqRecord',
    noun: 'equipment record',
    // The next search is probably in the same building.
    setsBuilding: true,
    kind: {
      ...allEquipment,
      // A partial record is read even while changes are unsent.
      renew: async (_, signal) =>
        (await allEquipment.read(id))?.isPartial
          ? (await find(signal))[0]
          : renewEquipment(id, signal),
    },
    know: async (equipment) => ({
      files: await filesOfRecord(equipment),
      isEdited: (await getKV(storeKeyOf(draftOf(equipment)))) !== '',
    }),
    knownFrom: (equipment) => [pendingPhotosKey(), storeKeyOf(draftOf(equipment))],
    title: ({ location }) => html`Equipment Record<small>${location.building}</small>`,
    sections: [() => top, scannedCode(scanned), links(scanned)],
    sideSections: [files, () => details, () => closedTasks, actions],
    reload: find,
  };
}

/** The screen of an inspection: its sections, and what they need to know besides the record. */
import { html } from 'lit-html';
import { getBuildingTag } from '../../buildings/buildings.ts';
import { getChargedBuilding } from '../../buildings/charges.ts';
import { isAwaited } from '../../buildings/missing.ts';
import { filesSection } from '../../photos/files-section.ts';
import { filesOfRecord, pendingPhotosKey } from '../../photos/pending-photos.ts';
import type { RecordScreen } from '../../records/editor/editor.ts';
import { historySection } from '../../records/editor/history-section.ts';
import { clockKeys, readTimer } from '../../timer/clocks.ts';
import { sectionsOf } from '../answering/sections.ts';
import type { Inspection } from '../inspection.ts';
import { reloadInspections, updateSingleInspection } from '../loaders.ts';
import { inspections } from '../repository.ts';
import { isStarted, startedKey } from '../started.ts';
import { PHOTOS } from './photos.ts';
import type { Known, Props } from './section.ts';
import { laborByHand } from './sections/labor.ts';
import { links } from './sections/links.ts';
import { materials } from './sections/materials.ts';
import { message } from './sections/message.ts';
import { answers } from './sections/answers.ts';
import { summary } from './sections/summary.ts';
import { workClock } from './sections/work-clock.ts';

const HISTORY = { section: 'liInspHistory', list: 'historyListInsp' };
const history = (props: Props) => historySection(HISTORY, props);

export const INSPECTION: RecordScreen<Inspection, Known> = {
  name: 'insp',
  noun: 'inspection',
  kind: { ...inspections, renew: updateSingleInspection },
  async know(inspection) {
    const [building, timer, files, started, asked] = await Promise.all([
      getChargedBuilding(inspection.buildingId, inspection.tenantId),
      readTimer(inspection),
      filesOfRecord(inspection),
      isStarted(inspection),
      sectionsOf(inspection),
    ]);
    const isBuildingAwaited = !building && (await isAwaited(inspection.buildingId));
    // Inspections have no choice of who pays.
    return { building, isBuildingAwaited, timer, files, payers: [], isStarted: started, asked };
  },
  knownFrom: ({ buildingId }) => [
    ...clockKeys(),
    getBuildingTag(buildingId),
    pendingPhotosKey(),
    startedKey(),
  ],
  title: ({ inspectionTitle, buildingName }) =>
    html`${inspectionTitle}<small>${buildingName}</small>`,
  assignee: ({ assignedTo: id, assignedToName: name }) => ({ id, name }),
  sections: [summary, workClock, answers],
  sideSections: [laborByHand, materials, message, filesSection(PHOTOS), () => links, () => history],
  reload: reloadInspections,
};

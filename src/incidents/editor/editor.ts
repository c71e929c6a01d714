/** The screen of an incident: its sections, and what they need to know besides the record. */
import { html } from 'lit-html';
import { getBuilding, getBuildingTag } from '../../buildings/buildings.ts';
import { filesSection } from '../../photos/files-section.ts';
import { filesOfRecord, pendingPhotosKey } from '../../photos/pending-photos.ts';
import type { RecordScreen } from '../../records/editor/editor.ts';
import { historySection } from '../../records/editor/history-section.ts';
import type { HistoryEntry } from '../../records/history.ts';
import { AUTOS, ITEMS, PERSONS } from '../entries/kinds.ts';
import type { Incident } from '../incident.ts';
import { reloadIncidents, renewIncident } from '../loaders.ts';
import { incidents } from '../repository.ts';
import { PHOTOS } from './photos.ts';
import type { Known, Props } from './section.ts';
import { details } from './sections/details.ts';
import { emergencyServices } from './sections/emergency.ts';
import { entriesSection } from './sections/entries.ts';
import { message } from './sections/message.ts';
import { summary } from './sections/summary.ts';

const HISTORY = { section: 'liIncHistory', list: 'historyListInc' };

/** In the history of incidents, a tag stands for a new line. */
function inLines(entry: HistoryEntry) {
  const [first = '', ...more] = entry.details.split(/<br \/>/i);
  return { ...entry, details: first, more };
}

const history = (props: Props) =>
  historySection(HISTORY, { ...props, record: { history: props.record.history.map(inLines) } });

export const INCIDENT: RecordScreen<Incident, Known> = {
  name: 'inc',
  noun: 'incident',
  kind: { ...incidents, renew: renewIncident },
  async know(incident) {
    const [building, files] = await Promise.all([
      getBuilding(incident.buildingId),
      filesOfRecord(incident),
    ]);
    return { building, files };
  },
  knownFrom: ({ buildingId }) => [getBuildingTag(buildingId), pendingPhotosKey()],
  title: ({ incidentType, buildingName }) => html`${incidentType}<small>${buildingName}</small>`,
  sections: [summary, details],
  sideSections: [
    entriesSection(PERSONS),
    entriesSection(ITEMS),
    entriesSection(AUTOS),
    emergencyServices,
    message,
    filesSection(PHOTOS),
    () => history,
  ],
  reload: reloadIncidents,
};

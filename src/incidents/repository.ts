/** Stores incidents. Nothing else writes them. */
import { sayPlace } from '../buildings/place.ts';
import { getPMO } from '../core/session/session.ts';
import { keepKeys } from '../forms/client-keys.ts';
import { createRecordCache } from '../records/cache/record-cache.ts';
import { storedList } from '../records/cache/stored-list.ts';
import { AUTOS, ITEMS, PERSONS } from './entries/kinds.ts';
import { withPlaceholders } from './entries/placeholders.ts';
import { decodeIncident, decodeRow, type Incident } from './incident.ts';
import { REBASING } from './rebasing.ts';

/** The incidents in all of the user's buildings. */
export const allIncidents = storedList({
  key: () => `incidents${getPMO().id}_allBuildings`,
  decodeRow,
  toRow: (incident: Incident) => ({ ...decodeRow(incident), fcode: '' }),
  holds: () => true,
});

export const incidents = createRecordCache({
  key: (id) => `inc_${getPMO().id}_${id}`,
  decode: decodeIncident,
  documentsOf: ({ documents }: Incident) => documents,
  lists: [allIncidents],
  subTT: 'UpdateInc',
  bucket: () => 'incidents',
  displayName: (incident: Incident) => `${incident.incidentType}, ${sayPlace(incident)}`,
  inherit: (fresh, before) => ({
    ...fresh,
    questions: keepKeys(fresh.questions, before.questions),
    persons: withPlaceholders(PERSONS, fresh.persons, before.persons),
    autos: withPlaceholders(AUTOS, fresh.autos, before.autos),
    items: withPlaceholders(ITEMS, fresh.items, before.items),
  }),
  ...REBASING,
});

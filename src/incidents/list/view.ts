/** How the user looks at the incidents: it lasts until they are back at the main menu. */
import { viewSettingsFor, saveViewSettings } from '../../records/list/view-settings.ts';
import type { Ids } from '../../records/list/filters.ts';
import type { Incident } from '../incident.ts';

const LIST = 'incidents list';

export const readIds = () => viewSettingsFor<Ids<'building'>>(LIST, {});
export const keepIds = (ids: Ids<'building'>) => saveViewSettings(LIST, ids);

/** The user sees what they have made, whatever they looked for before. */
export function lookAt({ buildingId }: Incident): void {
  if (readIds().building !== buildingId) keepIds({ building: '0' });
}

/** The filter that the user has chosen. It is kept until the user is back at the main menu. */
import { viewSettingsFor, saveViewSettings } from '../../records/list/view-settings.ts';
import type { Ids } from '../../records/list/filters.ts';
import type { Incident } from '../incident.ts';

const LIST = 'incidents list';

export const readIds = () => viewSettingsFor<Ids<'building'>>(LIST, {});
export const keepIds = (ids: Ids<'building'>) => saveViewSettings(LIST, ids);

/** Sets the filter so that the list shows this incident. */
export function showInList({ buildingId }: Incident): void {
  if (readIds().building !== buildingId) keepIds({ building: '0' });
}

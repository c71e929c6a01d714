/** The filters that the user has chosen. They are kept until the user is back at the main menu. */
import { getLastAccessedBuilding, setLastAccessedBuilding } from '../../buildings/last-building.ts';
import { viewSettingsFor, saveViewSettings } from '../../records/list/view-settings.ts';
import type { Ids } from '../../records/list/filters.ts';
import type { Impairment } from '../impairment.ts';
import { getLastImpairmentType, setLastImpairmentType } from '../repository.ts';
import type { Name } from './filters.ts';

const LIST = 'impairments list';
const OWN = 'impairments own';

/**
 * Starts with the building and type that the user worked with last. They are saved at once, so that opening a
 * record doesn't change the list.
 */
export async function readIds(): Promise<Ids<Name>> {
  const [building, type] = await Promise.all([getLastAccessedBuilding(), getLastImpairmentType()]);
  const ids = viewSettingsFor<Ids<Name>>(LIST, { status: 'Open', building, type });
  saveViewSettings(LIST, ids);
  return ids;
}

export async function keepIds(ids: Ids<Name>): Promise<void> {
  saveViewSettings(LIST, ids);
  saveViewSettings(OWN, { areShown: false });
  const { building = '0', type = '0' } = ids;
  await Promise.all([setLastAccessedBuilding(building), setLastImpairmentType(type)]);
}

/** Whether the list shows all of the user's own, until they choose other filters. */
export const areOwnShown = () => viewSettingsFor(OWN, { areShown: false }).areShown;
export const showOwn = () => saveViewSettings(OWN, { areShown: true });

/** Sets the filters so that the list shows this impairment. */
export const showInList = ({ status, site: building, impairmentTypeId: type }: Impairment) =>
  keepIds({ status, building, type, assignee: '0' });

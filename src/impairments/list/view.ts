/** How the user looks at the impairments: it lasts until they are back at the main menu. */
import { getLastAccessedBuilding, setLastAccessedBuilding } from '../../buildings/last-building.ts';
import { viewSettingsFor, saveViewSettings } from '../../records/list/view-settings.ts';
import type { Ids } from '../../records/list/filters.ts';
import type { Impairment } from '../impairment.ts';
import { getLastImpairmentType, setLastImpairmentType } from '../repository.ts';
import type { Name } from './filters.ts';

const LIST = 'impairments list';

/** Begins with what the user was last concerned with, and holds that: opening a record changes no list. */
export async function readIds(): Promise<Ids<Name>> {
  const [building, type] = await Promise.all([getLastAccessedBuilding(), getLastImpairmentType()]);
  const ids = viewSettingsFor<Ids<Name>>(LIST, { status: 'Open', building, type });
  saveViewSettings(LIST, ids);
  return ids;
}

export async function keepIds(ids: Ids<Name>): Promise<void> {
  saveViewSettings(LIST, ids);
  const { building = '0', type = '0' } = ids;
  await Promise.all([setLastAccessedBuilding(building), setLastImpairmentType(type)]);
}

/** The user sees what they have made, whatever they looked for before. */
export const lookAt = ({ status, site: building, impairmentTypeId: type }: Impairment) =>
  keepIds({ status, building, type, assignee: '0' });

/** What a form says while the device doesn't know who rents in the chosen building. */
import { getPMO } from '../core/session/session.ts';
import { sayMissing } from '../kit/views/blocker.ts';

export function sayTenantsMissing(): string {
  const { referToBuildingAs, referToTenantAsPlural } = getPMO();
  return sayMissing(`${referToTenantAsPlural} of this ${referToBuildingAs}`.toLowerCase());
}

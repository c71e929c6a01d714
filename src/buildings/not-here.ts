/** What a form says while the device lacks what there is to choose from: the building, or who rents in it. */
import { getPMO } from '../core/session/session.ts';
import { sayMissing } from '../kit/views/blocker.ts';

export const sayBuildingMissing = (): string =>
  `This ${getPMO().referToBuildingAs.toLowerCase()} is not on this device yet. It comes with the next refresh that reaches the server.`;

export function sayTenantsMissing(): string {
  const { referToBuildingAs, referToTenantAsPlural } = getPMO();
  return sayMissing(`${referToTenantAsPlural} of this ${referToBuildingAs}`.toLowerCase());
}

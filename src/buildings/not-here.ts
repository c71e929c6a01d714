/** Shown in forms if the choices are not on the device: those of a building, or its tenants. */
import { getPMO } from '../core/session/session.ts';
import { sayMissing } from '../kit/views/missing-data.ts';

export const sayBuildingMissing = (): string =>
  `This ${getPMO().referToBuildingAs.toLowerCase()} is not on this device yet. It comes with the next refresh that reaches the server.`;

export function sayTenantsMissing(): string {
  const { referToBuildingAs, referToTenantAsPlural } = getPMO();
  return sayMissing(`${referToTenantAsPlural} of this ${referToBuildingAs}`.toLowerCase());
}
